/** What the page and the phone's stand-in say to each other, over one WebSocket, as JSON. */

/** From the page: a plugin's method is called, or a callback that it keeps open. */
export interface Call {
  id: number;
  plugin: string;
  method: string;
  options: Record<string, unknown>;
}

/** To the page: the answer of a call. A kept callback (an event listener) is answered many times. */
export type Answer =
  | { id: number; data: unknown; keep?: true }
  | { id: number; error: { message: string; code?: string } };

/** A plugin: its methods by name. `emit` answers a kept callback. */
export interface Plugin {
  methods: Record<string, (options: never, emit: (data: unknown) => void) => unknown>;
  /** Those that keep their callback instead of answering once. */
  callbacks?: string[];
}
