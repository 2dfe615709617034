import type { TextKey } from '../text-key';

type NameIn<Key> = Key extends `server.watches.${infer Name}` ? Name : never;

/** Why nothing comes from a provider. Each has its sentence. */
export type LinkTrouble = NameIn<TextKey>;

export const troubleText = (trouble: LinkTrouble): TextKey => `server.watches.${trouble}`;
