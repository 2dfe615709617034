import { derived, get, writable, type Readable } from 'svelte/store';
import first from 'virtual:first-texts/en';
import type { TextKey } from '@/domain/text-key';
import { format, type TextValues } from './format';
import { keyOfName, type NameKind } from './name-keys';

export type { TextKey };

type Tree = { [name: string]: Tree | string };

export interface Lookup {
  (key: TextKey, values?: TextValues): string;
  /**
   * For keys that are put together at run time. If there is no such text, the fallback is returned.
   */
  (key: string, values: TextValues | undefined, fallback: string): string;
}

type Catalog = () => Promise<{ default: Tree }>;
interface Locale {
  code: string;
  label: string;
  /** Only the texts that the first screen needs. */
  first: Catalog;
  load: Catalog;
}

/**
 * The languages of the app in the order of the menu. A catalog is loaded when its language is first
 * chosen.
 */
export const LOCALES: readonly Locale[] = [
  {
    code: 'en',
    label: 'English',
    first: () => Promise.resolve({ default: first }),
    load: () => import('./en.json'),
  },
  {
    code: 'fr',
    label: 'Français',
    first: () => import('virtual:first-texts/fr'),
    load: () => import('./fr.json'),
  },
  {
    code: 'de',
    label: 'Deutsch',
    first: () => import('virtual:first-texts/de'),
    load: () => import('./de.json'),
  },
  {
    code: 'es',
    label: 'Español',
    first: () => import('virtual:first-texts/es'),
    load: () => import('./es.json'),
  },
  {
    code: 'ru',
    label: 'Русский',
    first: () => import('virtual:first-texts/ru'),
    load: () => import('./ru.json'),
  },
];

/** The texts in English, which are shown if a language lacks them. */
let fallbacks: Tree = first;
const state = writable({ locale: 'en', texts: fallbacks });

let wanted = 'en';
let arriving: Promise<void> | undefined;

async function show(code: string): Promise<void> {
  const own = code === 'en' ? undefined : LOCALES.find((one) => one.code === code);
  const catalog = own ? (await (arriving ? own.load() : own.first())).default : fallbacks;
  if (wanted === code) state.set({ locale: own?.code ?? 'en', texts: catalog });
}

/**
 * Loads all texts in English and in the language in effect. Every screen but the first one waits
 * for them.
 */
export function allTexts(): Promise<void> {
  arriving ??= import('./en.json')
    .then(({ default: all }) => {
      fallbacks = all;
      return show(wanted);
    })
    .catch((error) => {
      arriving = undefined;
      throw error;
    });
  return arriving;
}

/**
 * Changes the language once its catalog is loaded. If that fails, the language stays as it was. A
 * code without a catalog counts as English, also for dates and screen readers. It needn't even be
 * the code of a language.
 */
export async function setLocale(code: string): Promise<void> {
  wanted = code;
  try {
    await show(code);
  } catch (error) {
    console.warn('[i18n] catalog not loaded:', code, (error as Error).message);
  }
}

function find(tree: Tree, key: string): string | undefined {
  let node: Tree | string | undefined = tree;
  for (const name of key.split('.')) {
    if (typeof node !== 'object' || !Object.hasOwn(node, name)) return undefined;
    node = node[name];
  }
  return typeof node === 'string' ? node : undefined;
}

export const locale: Readable<string> = derived(state, ($state) => $state.locale);

/**
 * `$t('nav.diary')` returns a text in the language in effect, or in English if it isn't translated.
 */
export const t: Readable<Lookup> = derived(state, ({ locale, texts }) => {
  return (key: string, values?: TextValues, fallback: string = key) => {
    const text = find(texts, key) ?? find(fallbacks, key) ?? fallback;
    return values ? format(text, values, locale) : text;
  };
});

/** Returns the same text as `$t`, for code that isn't in a component. */
export const translate: Lookup = (key: string, values?: TextValues, fallback: string = key) =>
  get(t)(key, values, fallback);

/** Returns a text in English, because searches find English words in every language. */
export const inEnglish = (key: string): string => find(fallbacks, key) ?? key;

/**
 * `$named('units', 'slice')` returns the name of a value in the language in effect. The value
 * itself is stored and sent in English. Names that people have given themselves stay as they wrote
 * them. The name of a unit may depend on the count, as in "2 slices".
 */
export const named = derived(state, ({ locale, texts }) => {
  return (kind: NameKind, value: string, count = 1): string => {
    const key = keyOfName(kind, value, (one) => find(fallbacks, one));
    if (!key) return value;
    const own = find(texts, key);
    return format(own ?? find(fallbacks, key)!, { count }, own === undefined ? 'en' : locale);
  };
});

const SIGNS: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
};
const escape = (value: string | number) =>
  typeof value === 'number' ? value : value.replace(/[&<>"']/g, (sign) => SIGNS[sign] ?? sign);

type Markup = (key: TextKey, values?: TextValues) => string;

type DateWords = (date: Date, options: Intl.DateTimeFormatOptions) => string;

/**
 * `$dateWords(date, { month: 'short', day: 'numeric' })` returns a date in words of the language in
 * effect. If the device has the same language, the words are in the order of its region, such as "3
 * Mar" in Britain.
 */
export const dateWords: Readable<DateWords> = derived(locale, ($locale): DateWords => {
  const device = [
    new Intl.DateTimeFormat().resolvedOptions().locale,
    ...(globalThis.navigator?.languages ?? []),
  ];
  const region = device.find((tag) => tag.split('-')[0] === $locale) ?? $locale;
  // Making a format takes a hundred times as long as using it, and a chart has thousands of days.
  const formats = new Map<string, Intl.DateTimeFormat>();
  return (date, options) => {
    const wanted = JSON.stringify(options);
    const format = formats.get(wanted) ?? new Intl.DateTimeFormat(region, options);
    formats.set(wanted, format);
    return format.format(date);
  };
});

/**
 * Returns one of the few texts that contain markup, to be shown with `{@html}`. The values are
 * escaped, so that they appear exactly as they were typed.
 */
export const markup: Readable<Markup> = derived(t, ($t): Markup => {
  return (key, values = {}) => {
    const safe = Object.entries(values).map(([name, value]) => [name, escape(value)] as const);
    return $t(key, Object.fromEntries(safe));
  };
});

export function chooseInitialLocale(languages: readonly string[]): string {
  const code = languages[0]?.split('-')[0];
  return LOCALES.find((one) => one.code === code)?.code ?? 'en';
}
