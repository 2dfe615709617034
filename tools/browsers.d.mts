/**
 * Lets TypeScript code import `findChromium` from the plain JavaScript module.
 */
export function findChromium(): string;
