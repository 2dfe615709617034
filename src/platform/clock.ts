/** The device's clock. Rules take the time as an argument; this is where callers get it. */
export const now = () => new Date();
export const nowIso = () => now().toISOString();
