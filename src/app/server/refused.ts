const listeners = new Set<(path: string) => void>();

/** Calls back when the server would not have the session that a request came with. */
export const onSessionRefused = (listener: (path: string) => void) => void listeners.add(listener);

export function tellSessionRefused(path: string): void {
  for (const listener of listeners) listener(path);
}
