export type TextValues = Record<string, string | number>;

const BODY = String.raw`\{((?:[^{}]|\{[^{}]*\})*)\}`;
const BRANCH = new RegExp(String.raw`(=\d+|\w+)\s*${BODY}`, 'g');
const PLURAL = new RegExp(
  String.raw`\{\s*(\w+)\s*,\s*plural\s*,((?:\s*(?:=\d+|\w+)\s*${BODY})+)\s*\}`,
  'g',
);
const ARGUMENT = /\{\s*(\w+)\s*\}/g;

const rules = new Map<string, Intl.PluralRules>();
function pluralRules(locale: string): Intl.PluralRules {
  const known = rules.get(locale) ?? new Intl.PluralRules(locale);
  rules.set(locale, known);
  return known;
}

function fill(text: string, values: TextValues, locale: string): string {
  if (/[{}]/.test(text.replace(PLURAL, '').replace(ARGUMENT, '')))
    throw new Error('Only names and plurals can stand in braces.');
  const value = (name: string) => {
    const known = values[name];
    if (known === undefined) throw new Error(`There is no value for "${name}".`);
    return known;
  };
  return text
    .replace(PLURAL, (_, name: string, branches: string) => {
      const count = Number(value(name));
      const forms = new Map([...branches.matchAll(BRANCH)].map(([, form, body]) => [form, body]));
      const form =
        forms.get(`=${count}`) ??
        forms.get(pluralRules(locale).select(count)) ??
        forms.get('other');
      if (form === undefined) throw new Error('A plural needs a form for every other number.');
      return form.replaceAll('#', count.toLocaleString(locale));
    })
    .replace(ARGUMENT, (_, name: string) => String(value(name)));
}

/**
 * Fills the values into a text. It knows only the part of the ICU syntax that the catalogs use,
 * because a library for all of it is twenty times as large. A text that can't be filled in is
 * returned as it is stored.
 */
export function format(text: string, values: TextValues, locale: string): string {
  try {
    return fill(text, values, locale);
  } catch (error) {
    console.warn('[i18n] message shown as stored:', text, (error as Error).message);
    return text;
  }
}
