import { confirmSettings, getSetting, guessSettings } from '@/app/settings';
import { bulkSet } from '@/data/account';
import { energyUnitOf } from '@/domain/first-goals';
import { IMPERIAL, METRIC } from '@/domain/usual-units';
import type { UnitSystem } from './answers.svelte';

const UNITS = {
  metric: { ...METRIC, waterUnit: 'ml' },
  imperial: { ...IMPERIAL, waterUnit: 'oz' },
};

/** The wizard doesn't ask for the unit of energy. If none was chosen before, the region decides. */
const energyUnit = () => getSetting('energyUnit') ?? energyUnitOf(navigator.language ?? '');

export function keepUnits(system: UnitSystem): void {
  guessSettings({ energyUnit: energyUnit() });
  confirmSettings(Object.keys(UNITS[system]));
  void bulkSet({ ...UNITS[system], energyUnit: energyUnit() });
}
