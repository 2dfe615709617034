import { derived, get, writable, type Readable } from 'svelte/store';
import first from 'virtual:first-texts/en';
import type { TextKey } from '@/domain/text-key';
import { format, type Values } from './format';
import { nameKeys, type NameKind } from './name-keys';

export type { TextKey };

type Tree = { [name: string]: Tree | string };

export interface Lookup {
  (key: TextKey, values?: Values): string;
  /** A key made at run time may not be there: then the fallback shows. */
  (key: string, values: Values | undefined, fallback: string): string;
}

type Catalog = () => Promise<{ default: Tree }>;
interface Locale {
  code: string;
  label: string;
  /** What the first screen says. */
  first: Catalog;
  load: Catalog;
}

/** The interface languages in menu order, each catalog loaded when first chosen. */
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

/** What any language falls back to. */
let fallbacks: Tree = first;
const state = writable({ locale: 'en', texts: fallbacks });

let wanted = 'en';
let arriving: Promise<void> | undefined;

async function show(code: string): Promise<void> {
  const own = code === 'en' ? undefined : LOCALES.find((one) => one.code === code);
  const catalog = own ? (await (arriving ? own.load() : own.first())).default : fallbacks;
  if (wanted === code) state.set({ locale: own?.code ?? 'en', texts: catalog });
}

/** A screen that isn't among the first waits for the rest of the texts, in English and in its language. */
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
 * Switches once the catalog is there; one that fails to load leaves the language as it was. A code
 * without a catalog is English, also for dates and screen readers. It needn't even be a language.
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

/** `$t('nav.diary')`: the text of a key in the language in effect, else in English. */
export const t: Readable<Lookup> = derived(state, ({ locale, texts }) => {
  return (key: string, values?: Values, fallback: string = key) => {
    const text = find(texts, key) ?? find(fallbacks, key) ?? fallback;
    return values ? format(text, values, locale) : text;
  };
});

/** The same outside components. */
export const translate: Lookup = (key: string, values?: Values, fallback: string = key) =>
  get(t)(key, values, fallback);

/** A text in English. Searches find it in every language, as they find the names of stored values. */
export const inEnglish = (key: string): string => find(fallbacks, key) ?? key;

/**
 * What the language in effect calls a value that is stored and sent in English: `$named('units', 'slice')`.
 * What people have named themselves stays as they wrote it. The name of a unit may depend on how many
 * there are: "2 Scheiben".
 */
export const named = derived(state, ({ locale, texts }) => {
  return (kind: NameKind, value: string, count = 1): string => {
    const key = nameKeys(kind, value).find((one) => find(fallbacks, one) === value);
    return key ? format(find(texts, key) ?? value, { count }, locale) : value;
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

type Markup = (key: TextKey, values?: Values) => string;

type DateWords = (date: Date, options: Intl.DateTimeFormatOptions) => string;

/**
 * A date in words, such as `$dateWords(date, { month: 'short', day: 'numeric' })`. Its words are those of the
 * language in effect, their order the device's where that speaks the same language: "3 Mar" in Britain.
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

/** For the few texts that hold markup, shown with `{@html}`: a value shows exactly as typed. */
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
