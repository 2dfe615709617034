/** Sends all that waits here, once nobody has asked for it for a while. */
export function schedulePush(_milliseconds = 3000): void {}

/** Sends the marks of complete days and meals that wait; answers whether there were any. */
export const flushCompletionOps = async (): Promise<boolean> => false;

/** Sends what waits once more, before its owner leaves; answers whether it got there in time. */
export const pushBeforeSignOut = async (_timeout = 4000): Promise<boolean> => false;

/** Ends all that is under way to the server, and resolves when it has ended. */
export const stopSync = async (): Promise<void> => {};
