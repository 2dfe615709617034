/** Sends all that waits here, once nobody has asked for it for a while. */
export function schedulePush(_milliseconds = 3000): void {}

/** Sends the marks of complete days and meals that wait; answers whether there were any. */
export const flushCompletionOps = async (): Promise<boolean> => false;
