export const METRIC = {
  weightUnit: 'kg',
  heightUnit: 'cm',
  lengthUnit: 'cm',
  distUnit: 'km',
  tempUnit: 'C',
} as const;
export const IMPERIAL = {
  weightUnit: 'lb',
  heightUnit: 'ft',
  lengthUnit: 'in',
  distUnit: 'mi',
  tempUnit: 'F',
} as const;

export type UnitSetting = keyof typeof METRIC;

/** The countries where people measure themselves in other units than metric ones. */
const ELSEWHERE: Record<string, Record<UnitSetting, string>> = {
  // Doctors and scales there weigh in kilograms.
  GB: { ...IMPERIAL, weightUnit: 'kg', tempUnit: 'C' },
  LR: IMPERIAL,
  PR: IMPERIAL,
  US: IMPERIAL,
};

/** Returns the usual units in the country of a browser's language, such as "en-US". */
export const usualUnits = (language: string): Record<UnitSetting, string> =>
  ELSEWHERE[/-([a-z]{2})(?=-|$)/i.exec(language)?.[1]?.toUpperCase() ?? ''] ?? METRIC;

/** Returns the millilitres in a pint there. */
export const pintIn = (language: string): number => (usualUnits(language) === IMPERIAL ? 473 : 568);
