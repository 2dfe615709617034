import { energyText } from '@/components/ui/energy';
import { energyUnitLabel } from '@/domain/nutrients';

/** What is taken off the day: "−343 kcal". */
export const burnText = (kcal: number, unit: string) =>
  `−${energyText(kcal || 0, unit)} ${energyUnitLabel(unit)}`;
