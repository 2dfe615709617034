import type english from '@/i18n/en.json';

type Leaves<Node> = {
  [Name in keyof Node & string]: Node[Name] extends string ? Name : `${Name}.${Leaves<Node[Name]>}`;
}[keyof Node & string];

/** Every key of the catalogs: a mistyped one does not compile. */
export type TextKey = Leaves<typeof english>;

/** What a rule has to say to people: whoever shows it looks the words up in their language. */
export interface Sentence {
  key: TextKey;
  values?: Record<string, string | number>;
}

/** What looks a text up: `$t`. Whoever writes a longer text asks for it. */
export type Say = (key: TextKey, values?: Sentence['values']) => string;

/** How somebody is spoken to outside of the app. */
export interface Voice {
  say: Say;
  /** What their language calls something that is stored in English. */
  nameOf: (kind: 'meals' | 'units' | 'activities', value: string) => string;
  /** With the digits grouped as they are used to it. */
  number: (value: number) => string;
}

/** A reason that people read in their language; logs and other programs get the English `message`. */
export class SaidError extends Error {
  constructor(
    message: string,
    readonly said: Sentence,
  ) {
    super(message);
  }
}
