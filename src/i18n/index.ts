import { IntlMessageFormat } from 'intl-messageformat';
import { derived, get, writable, type Readable } from 'svelte/store';
import english from './en.json';

export type Values = Record<string, string | number>;
type Tree = { [name: string]: Tree | string };
export type Lookup = (key: string, values?: Values, fallback?: string) => string;

/** The interface languages in menu order, each catalog loaded when first chosen. */
export const LOCALES = [
  { code: 'en', label: 'English', load: async (): Promise<Tree> => english },
] as const;
export type Locale = (typeof LOCALES)[number]['code'];

const isLocale = (code: string): code is Locale => LOCALES.some((one) => one.code === code);

const state = writable<{ locale: Locale; texts: Tree }>({ locale: 'en', texts: english });
const formats = new Map<string, IntlMessageFormat>();

function find(tree: Tree, key: string): string | undefined {
  let node: Tree | string | undefined = tree;
  for (const name of key.split('.')) {
    if (typeof node !== 'object' || !Object.hasOwn(node, name)) return undefined;
    node = node[name];
  }
  return typeof node === 'string' ? node : undefined;
}

function format(text: string, values: Values, locale: string): string {
  const id = `${locale}\n${text}`;
  try {
    let message = formats.get(id);
    if (!message) {
      message = new IntlMessageFormat(text, locale, undefined, { ignoreTag: true });
      formats.set(id, message);
    }
    return String(message.format(values));
  } catch (error) {
    console.warn('[i18n] message shown as stored:', text, (error as Error).message);
    return text;
  }
}

export const locale: Readable<Locale> = derived(state, ($state) => $state.locale);

/** `$t('nav.diary')`: the text of a key in the language in effect, else in English, else the fallback. */
export const t: Readable<Lookup> = derived(state, ({ locale, texts }) => {
  return (key: string, values?: Values, fallback?: string) => {
    const text = find(texts, key) ?? find(english, key) ?? fallback ?? key;
    return values ? format(text, values, locale) : text;
  };
});

/** The same outside components. */
export const translate: Lookup = (key, values, fallback) => get(t)(key, values, fallback);

const ENTITIES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
};
const escape = (text: string) => text.replace(/[&<>"']/g, (sign) => ENTITIES[sign]!);

/** For the few texts that hold markup, shown with `{@html}`: a value shows exactly as typed. */
export const markup: Readable<(key: string, values?: Values) => string> = derived(
  t,
  ($t) =>
    (key: string, values: Values = {}) =>
      $t(
        key,
        Object.fromEntries(
          Object.entries(values).map(([name, value]) => [name, escape(String(value))]),
        ),
      ),
);

export function chooseInitialLocale(languages: readonly string[]): Locale {
  const code = languages[0]?.split('-')[0] ?? 'en';
  return isLocale(code) ? code : 'en';
}

let wanted = '';
/** Switches once the catalog is there; a catalog that fails to load leaves the language as it was. */
export async function setLocale(code: string): Promise<void> {
  const next = LOCALES.find((one) => one.code === code);
  wanted = code;
  if (!next) return;
  try {
    const texts = await next.load();
    if (wanted === code) state.set({ locale: next.code, texts });
  } catch (error) {
    console.warn('[i18n] catalog not loaded:', code, (error as Error).message);
  }
}
