import { get } from 'svelte/store';
import { convertWeight } from '@/domain/body-stats';
import { isWithin, LIMITS } from '@/domain/first-goals';
import { translate } from '@/i18n';
import { quantity } from '@/i18n/quantity';

/** Returns why nobody has this weight, with the limits in the person's unit. Null if it can be right. */
export function refusedWeight(kilograms: number | null, unit: string): string | null {
  const { least, most } = LIMITS.weightKg;
  if (isWithin(kilograms, LIMITS.weightKg)) return null;
  return translate('wizard.errors.weight', {
    from: get(quantity)(Math.ceil(convertWeight(least, 'kg', unit)), unit),
    to: get(quantity)(Math.floor(convertWeight(most, 'kg', unit)), unit),
  });
}
