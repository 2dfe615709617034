import type english from '@/i18n/en.json';

type Leaves<Node> = {
  [Name in keyof Node & string]: Node[Name] extends string ? Name : `${Name}.${Leaves<Node[Name]>}`;
}[keyof Node & string];

/** The keys of all texts. A mistyped one doesn't compile. */
export type TextKey = Leaves<typeof english>;

/** A message of a rule. The component that shows it looks up the words in the person's language. */
export interface Sentence {
  key: TextKey;
  values?: Record<string, string | number>;
}

/**
 * A function that looks up texts, such as `$t`. Functions that write longer texts take it as an
 * argument.
 */
export type Say = (key: TextKey, values?: Sentence['values']) => string;

/** The language and formats for messages outside the app. */
export interface Voice {
  say: Say;
  /** Returns the name of something that is stored in English, in the person's language. */
  nameOf: (kind: 'meals' | 'units' | 'activities', value: string, count?: number) => string;
  /** Writes a number as the person is used to it, with at least so many decimals. */
  number: (value: number, decimals?: number) => string;
}

/**
 * An error with a message in the person's language. Logs and other programs get the English
 * `message`.
 */
export class SaidError extends Error {
  constructor(
    message: string,
    readonly said: Sentence,
  ) {
    super(message);
  }
}
