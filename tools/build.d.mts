/**
 * Gives TypeScript the types of two functions in build.mjs.
 */
export function buildApart(): string;
export function openToAll(path: string): void;
