import type { Component } from 'svelte';
import type { Way } from '@/app/runtime';
import type { EnvLocks, StoredSettings } from '@/app/settings';
import type { TextKey } from '@/i18n';
import type { NotificationRefusal } from '@/platform/notifications';

/** Texts that are the same in every language. */
export type Untranslated = ('°F' | '°C') | ('OFF' | 'USDA');

/** The facts that decide whether something is shown. */
export interface Facts {
  /** The current value of each setting. */
  settings: Readonly<StoredSettings>;
  way: Way;
  role: string | undefined;
  /** Whether the server has accounts. */
  hasAccounts: boolean;
  locks: EnvLocks;
  /** Why this device can't show notifications. Null if it can. */
  refusal: NotificationRefusal | null;
  /** Whether this phone may show reminders late, because it allows no exact times. */
  isLate: boolean;
  /** The width of the window, in pixels. */
  width: number;
}
export type Condition = (facts: Facts) => boolean;

interface Labelled {
  label: TextKey;
  /** The description. Without it, this is the text that has the label's key with `_desc` at the end. */
  detail?: TextKey;
  when?: Condition;
}
type KeyOf<Value> = {
  [Key in keyof StoredSettings]: StoredSettings[Key] extends Value ? Key : never;
}[keyof StoredSettings];

interface Switch extends Labelled {
  key: KeyOf<boolean>;
  options?: undefined;
  /** Runs when the person switches this on, because browsers allow some requests only right after a tap. */
  onturnon?: () => unknown;
  /** Returns the value that the server prescribes, if it does. The switch can't be changed then. */
  fixed?: (facts: Facts) => boolean | undefined;
}
interface Words extends Labelled {
  key: KeyOf<string>;
  options?: undefined;
  /** Shown in the empty text field. */
  placeholder: TextKey;
}
interface Time extends Labelled {
  key: KeyOf<string>;
  options?: undefined;
  time: true;
}
export type Option =
  | TextKey
  | Untranslated
  | { label: TextKey | Untranslated; when: Condition }
  /** A text in the language with this code, whatever language the app has. */
  | { label: Untranslated; lang: string }
  /** The code of a country or language. The browser knows its name. */
  | { region: string }
  | { language: string };
/** A choice of all values that the setting can have. */
type Select = {
  [Key in KeyOf<string>]: Labelled & {
    key: Key;
    options: Record<StoredSettings[Key], Option>;
    /** The option that counts while the stored one isn't offered. */
    otherwise?: StoredSettings[Key];
  };
}[KeyOf<string>];

/** A choice of some of the numbers that the setting can have. */
interface NumberSelect extends Labelled {
  key: KeyOf<number>;
  options: Record<number, Option>;
}

export type SettingRow = Switch | Select | NumberSelect | Time | Words;

export type LoadComponent = () => Promise<{ default: Component }>;

interface Own {
  load: LoadComponent;
  /** The keys of the names of the settings in this component, for the search. */
  names: readonly string[];
}
/** A component within a card, for settings that can't be described as data. */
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
  /** The heading. The text below it has this key with `_desc` at the end, if there is one. */
  title?: TextKey;
  /** The key of another text for this place. */
  intro?: TextKey;
  when?: Condition;
  rows: readonly (SettingRow | CustomRow | Note)[];
}

interface Place {
  /** The section's name in the address. */
  id: string;
  title: TextKey;
  icon: string;
  /** The heading above the section in the list. The profile, which comes first, has none. */
  group?: TextKey;
  /** Words by which the search finds the section, with commas between them. */
  words: TextKey;
  /** Whether the list shows the section. If it doesn't, the section can still be opened by its address. */
  listed?: Condition;
}
/** A section has its settings as data, or a component that draws everything, including the cards. */
export type Section = Place &
  ({ groups: readonly Group[]; load?: undefined } | (Own & { groups?: undefined }));
