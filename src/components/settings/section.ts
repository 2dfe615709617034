import type { Component } from 'svelte';
import type { Way } from '@/app/runtime';
import type { EnvLocks, StoredSettings } from '@/app/settings';
import type { TextKey } from '@/i18n';
import type { Refusal } from '@/platform/notifications';

/** Symbols of units, short names of databases: they read the same in every language. */
export type Same = ('°F' | '°C') | ('OFF' | 'USDA');

/** What decides whether something is shown. */
export interface Facts {
  /** The value of each setting now. */
  settings: Readonly<StoredSettings>;
  way: Way;
  role: string | undefined;
  /** Whether the server has accounts. */
  hasAccounts: boolean;
  locks: EnvLocks;
  /** Why this device shows no notifications, if it doesn't. */
  refusal: Refusal | null;
  /** The window's, in pixels. */
  width: number;
}
export type Condition = (facts: Facts) => boolean;

interface Labelled {
  label: TextKey;
  /** Without one, the text whose key is that of the label with `_desc` behind it. */
  detail?: TextKey;
  when?: Condition;
}
type KeyOf<Value> = {
  [Key in keyof StoredSettings]: StoredSettings[Key] extends Value ? Key : never;
}[keyof StoredSettings];

interface Switch extends Labelled {
  key: KeyOf<boolean>;
  options?: undefined;
  /** Runs when the person switches it on. Browsers allow some requests only right after a tap. */
  onturnon?: () => unknown;
  /** The value that the server prescribes, if it does: then the switch can't be changed. */
  fixed?: (facts: Facts) => boolean | undefined;
}
interface Words extends Labelled {
  key: KeyOf<string>;
  options?: undefined;
  /** Shows in the empty text field. */
  placeholder: TextKey;
}
interface Time extends Labelled {
  key: KeyOf<string>;
  options?: undefined;
  time: true;
}
export type Option =
  | TextKey
  | Same
  | { label: TextKey | Same; when: Condition }
  /** Countries and languages by their codes. */
  | { region: string }
  | { language: string };
/** Offers each value that its setting can have, and no other. */
type Select = {
  [Key in KeyOf<string>]: Labelled & { key: Key; options: Record<StoredSettings[Key], Option> };
}[KeyOf<string>];

/** Offers some of the numbers that its setting could have. */
interface NumberSelect extends Labelled {
  key: KeyOf<number>;
  options: Record<number, Option>;
  /** Shows all options side by side, not in a menu. */
  segments?: true;
}

export type SettingRow = Switch | Select | NumberSelect | Time | Words;

export type Load = () => Promise<{ default: Component }>;

interface Own {
  load: Load;
  /** The keys of the names of the settings in it, for the search. */
  names: readonly string[];
}
/** A component of its own within a card, for what the rows below can't show. */
export interface CustomRow extends Own {
  when?: Condition;
}

/** A line of text within a card. */
export interface Note {
  note: (facts: Facts) => TextKey;
  when?: Condition;
}

/** A card with its heading. */
export interface Group {
  /** Under it stands the text whose key is this one with `_desc` behind it, if there is one. */
  title?: TextKey;
  /** The key of another text to show there. */
  intro?: TextKey;
  when?: Condition;
  rows: readonly (SettingRow | CustomRow | Note)[];
}

interface Place {
  /** Its name in the address. */
  id: string;
  title: TextKey;
  icon: string;
  /** The heading under which the list shows it. The profile, which comes first, has none. */
  group?: TextKey;
  /** What people may look for to find it, with commas between the words. */
  words: TextKey;
  /** When the list shows it. A section that isn't listed still opens by its address. */
  listed?: Condition;
}
/** Its settings as data, or a component that draws all of it, cards included. */
export type Section = Place &
  ({ groups: readonly Group[]; load?: undefined } | (Own & { groups?: undefined }));
