declare const kind: unique symbol;
type Id<Kind extends string> = number & { readonly [kind]: Kind };

/** A row of the phone's own database. */
export type LocalId = Id<'local'>;
/** A row on the server. */
export type ServerId = Id<'server'>;
/** A row made in a browser without a connection: negative until the server has given its id. */
export type TempId = Id<'temp'>;
/** What screens hold: whichever id the backend of this runtime mode lists its rows by. */
export type RowId = LocalId | ServerId | TempId;

export const localId = (id: number) => id as LocalId;
export const serverId = (id: number) => id as ServerId;
export const isTempId = (id: unknown): id is TempId => typeof id === 'number' && id < 0;
