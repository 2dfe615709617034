import type { Call } from './exchange';

/** The requests that are handled here, by names such as "PUT /api/foods/:id". */
export type Routes = Record<string, (call: Call) => Promise<unknown>>;
