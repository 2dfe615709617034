const CHANCE = /\.\d{3}(\d+)/;

/**
 * Returns the creation time for a new record. The record is recognised by it on every device and
 * server, so its last digits are random, and no two records share it. `chance` is a random number
 * below 1.
 */
export const madeAt = (time: string, chance: number): string =>
  time.replace(/(?<=\.\d{3})/, chance.toFixed(6).slice(2));

/** Returns the random digits of a creation time. Records of earlier versions have none. */
export const randomDigitsOf = (made: unknown): string => CHANCE.exec(String(made))?.[1] ?? '';
