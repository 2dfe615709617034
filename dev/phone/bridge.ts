/** What the page and the phone say to each other, as JSON over one WebSocket. */

export type ToPhone = Call | { storage: StorageChange };

/** A plugin's method is called. Adding a listener is a call too: its answers are the events. */
export interface Call {
  id: string;
  plugin: string;
  method: string;
  options?: Record<string, unknown>;
}

export type StorageChange = ['setItem', string, string] | ['removeItem', string] | ['clear'];

export type ToPage =
  { id: string; data: unknown } | { id: string; error: { message: string; code?: string } } | News;

/** Messages of the phone that the page did not ask for. */
export type News =
  | { surroundings: Surroundings }
  /** The browser over the app shows this address, or closes. */
  | { browser: string | null }
  /** The page has to let go of the phone, and tells the person why. */
  | { left: string };

export interface Surroundings {
  online: boolean;
  /** False while the app is in the background. */
  visible: boolean;
}

/** What the page's first script gets from the phone. */
export interface Start {
  key: string;
  plugins: unknown[];
  storage: Record<string, string>;
  surroundings: Surroundings;
}
