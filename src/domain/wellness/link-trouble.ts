import type { TextKey } from '../text-key';

type NameIn<Key> = Key extends `server.watches.${infer Name}` ? Name : never;

/** Why no measurements come from a provider. There is a message for each reason. */
export type LinkTrouble = NameIn<TextKey>;

export const troubleText = (trouble: LinkTrouble): TextKey => `server.watches.${trouble}`;
