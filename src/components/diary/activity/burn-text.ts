import type { Readable } from 'svelte/store';
import { energyText } from '@/components/ui/energy';
import { energyUnitLabel } from '@/domain/nutrients';
import type { named } from '@/i18n';

type Named = typeof named extends Readable<infer Value> ? Value : never;

/** Returns what exercise takes off the day's energy, such as "−343 kcal". */
export const burnText = (kcal: number, unit: string, named: Named) =>
  `−${energyText(kcal || 0, unit)} ${named('units', energyUnitLabel(unit))}`;
