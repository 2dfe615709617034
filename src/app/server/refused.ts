const listeners = new Set<(path: string) => void>();

/** Calls back when the server has refused the session of a request. */
export const onSessionRefused = (listener: (path: string) => void) => void listeners.add(listener);

export function tellSessionRefused(path: string): void {
  for (const listener of listeners) listener(path);
}
