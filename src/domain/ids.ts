declare const kind: unique symbol;
type Id<Kind extends string> = number & { readonly [kind]: Kind };

/** The id of a row in the phone's own database. */
export type LocalId = Id<'local'>;
/** The id of a row on the server. */
export type ServerId = Id<'server'>;
/**
 * The id of a row that a browser has created without a connection. It is negative, and replaced
 * when the server has given the row an id.
 */
export type TempId = Id<'temp'>;
/** The id that screens use. Which of the three it is depends on the backend. */
export type RowId = LocalId | ServerId | TempId;

export const localId = (id: number) => id as LocalId;
export const serverId = (id: number) => id as ServerId;
export const isTempId = (id: unknown): id is TempId => typeof id === 'number' && id < 0;
