const CHANCE = /\.\d{3}(\d+)/;

/**
 * A record is known again by when it was made, wherever it goes and whatever it is called there. So the
 * last digits of that time are chance: no two records have the same. `chance` is below 1.
 */
export const madeAt = (time: string, chance: number): string =>
  time.replace(/(?<=\.\d{3})/, chance.toFixed(6).slice(2));

/** The digits that no other record has; none for those of earlier versions. */
export const chanceIn = (made: unknown): string => CHANCE.exec(String(made))?.[1] ?? '';
