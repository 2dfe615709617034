import { derived, get, writable, type Readable } from 'svelte/store';
import english from './en.json';
import { format, type Values } from './format';

type Tree = { [name: string]: Tree | string };
type Leaves<Node> = {
  [Name in keyof Node & string]: Node[Name] extends string ? Name : `${Name}.${Leaves<Node[Name]>}`;
}[keyof Node & string];

/** Every key there is: a mistyped one does not compile. */
export type TextKey = Leaves<typeof english>;

export interface Lookup {
  (key: TextKey, values?: Values): string;
  /** A key made at run time may not be there: then the fallback shows. */
  (key: string, values: Values | undefined, fallback: string): string;
}

interface Locale {
  code: string;
  label: string;
  load(): Promise<{ default: Tree }>;
}

/** The interface languages in menu order, each catalog loaded when first chosen. */
export const LOCALES: readonly Locale[] = [
  { code: 'en', label: 'English', load: async () => ({ default: english }) },
  { code: 'fr', label: 'Français', load: () => import('./fr.json') },
  { code: 'de', label: 'Deutsch', load: () => import('./de.json') },
  { code: 'es', label: 'Español', load: () => import('./es.json') },
  { code: 'ru', label: 'Русский', load: () => import('./ru.json') },
];

const state = writable<{ locale: string; texts: Tree }>({ locale: 'en', texts: english });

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
    const text = find(texts, key) ?? find(english, key) ?? fallback;
    return values ? format(text, values, locale) : text;
  };
});

/** The same outside components. */
export const translate: Lookup = (key: string, values?: Values, fallback: string = key) =>
  get(t)(key, values, fallback);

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

let wanted = '';
/**
 * Switches once the catalog is there; one that fails to load leaves the language as it was. One that
 * nobody has translated yet shows English.
 */
export async function setLocale(code: string): Promise<void> {
  wanted = code;
  try {
    const catalog = await LOCALES.find((one) => one.code === code)?.load();
    if (wanted === code) state.set({ locale: code, texts: catalog?.default ?? english });
  } catch (error) {
    console.warn('[i18n] catalog not loaded:', code, (error as Error).message);
  }
}
