/**
 * Gives TypeScript the types of both functions in chromium.mjs.
 */
export function findChromium(): string;
export function findBrowsers(): { CHROMIUM: string; CHROMIUM_SHELL: string };
