/** The messages between the page and the phone, as JSON over one WebSocket. */

export type ToPhone = PluginCall | { storage: StorageChange };

/**
 * A call of a plugin's method. Adding a listener is a call, too, and each event is an answer to it.
 */
export interface PluginCall {
  id: string;
  plugin: string;
  method: string;
  options?: Record<string, unknown>;
}

export type StorageChange = ['setItem', string, string] | ['removeItem', string] | ['clear'];

export type ToPage =
  | { id: string; data: unknown }
  | { id: string; error: { message: string; code?: string } }
  | PhoneNews;

/** Messages that the phone sends by itself. */
export type PhoneNews =
  | { surroundings: Surroundings }
  /** The browser over the app shows this address, or closes. */
  | { browser: string | null }
  /** The page loses its phone, and shows the person this reason. */
  | { left: string };

export interface Surroundings {
  online: boolean;
  /** False while the app is in the background. */
  visible: boolean;
}

/** What the phone gives the page's first script. */
export interface PageStart {
  key: string;
  plugins: unknown[];
  storage: Record<string, string>;
  surroundings: Surroundings;
}
