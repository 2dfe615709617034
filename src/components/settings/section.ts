import type { Component } from 'svelte';
import type { Way } from '@/app/runtime';
import type { EnvLocks, StoredSettings } from '@/app/settings';
import type { TextKey } from '@/i18n';

/** The key of a text, or one that is the same in every language: that begins with a capital. */
export type Text = TextKey | Capitalize<string>;
type Unit = 'kg' | 'lbs' | 'st' | 'cm' | 'in' | 'ft / in' | 'km' | 'mi';

/** What decides whether something is shown. */
export interface Facts {
  /** Each as it is now. */
  settings: Readonly<StoredSettings>;
  way: Way;
  role: string | undefined;
  /** The server has accounts. */
  hasAccounts: boolean;
  locks: EnvLocks;
  /** Of the window. */
  width: number;
}
export type Condition = (facts: Facts) => boolean;

interface Labelled {
  label: Text;
  /** Without one, the text whose key is that of the label with `_desc` behind it. */
  detail?: Text;
  when?: Condition;
}
type KeyOf<Value> = {
  [Key in keyof StoredSettings]: StoredSettings[Key] extends Value ? Key : never;
}[keyof StoredSettings];

interface Switch extends Labelled {
  key: KeyOf<boolean>;
  options?: undefined;
  /** Done when the person switches it on: what only a tap may ask for. */
  onturnon?: () => unknown;
  /** What the server has decided, if it has. */
  fixed?: (facts: Facts) => boolean | undefined;
}
interface Words extends Labelled {
  key: KeyOf<string>;
  options?: undefined;
  /** It is typed. */
  placeholder: Text;
}
interface Time extends Labelled {
  key: KeyOf<string>;
  options?: undefined;
  time: true;
}
export type Option = Text | Unit | { label: Text; when: Condition };
/** Offers each value that its setting can have, and no other. */
type Select = {
  [Key in KeyOf<string>]: Labelled & { key: Key; options: Record<StoredSettings[Key], Option> };
}[KeyOf<string>];

/** Offers some of the numbers that its setting could have. */
interface NumberSelect extends Labelled {
  key: KeyOf<number>;
  options: Record<number, Option>;
  /** All of them side by side. */
  segments?: true;
}

export type SettingRow = Switch | Select | NumberSelect | Time | Words;

export type Load = () => Promise<{ default: Component }>;

interface Own {
  load: Load;
  /** What the settings in it are called: the search finds them by it. */
  names: readonly Text[];
}
/** Part of a card that no row can draw. */
export interface Special extends Own {
  when?: Condition;
}

/** A card. */
export interface Group {
  title?: Text;
  intro?: Text;
  when?: Condition;
  rows: readonly (SettingRow | Special)[];
}

interface Place {
  /** As in the address. */
  id: string;
  title: TextKey;
  icon: string;
  /** The heading in the list under which it stands. The first one has none. */
  group?: Text;
  /** Small letters, with commas between them. */
  words: string;
  /** Hidden, it still opens by its address. */
  listed?: Condition;
}
/** Its settings as data, or a component that draws all of it, cards included. */
export type Section = Place &
  ({ groups: readonly Group[]; load?: undefined } | (Own & { groups?: undefined }));
