/**
 * Whether a text looks like an e-mail address. Whether the address exists can only be found out by
 * writing to it.
 */
export const isMailAddress = (text: string): boolean => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text);
