/**
 * Types the function that makes the Android project in a folder or refreshes it, and throws if
 * that fails.
 */
export function makeProject(folder: string): void;
