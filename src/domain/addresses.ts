/** Whether a text can be a mail address: whether somebody reads what is sent there, only a letter shows. */
export const isMailAddress = (text: string): boolean => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text);
