import type { Call } from './exchange';

/** What is done here with a request: "PUT /api/foods/:id" and the like. */
export type Routes = Record<string, (call: Call) => Promise<unknown>>;
