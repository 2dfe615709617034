export type Values = Record<string, string | number>;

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

function fill(text: string, values: Values, locale: string): string {
  if (/[{}]/.test(text.replace(PLURAL, '').replace(ARGUMENT, '')))
    throw new Error('Only names and plurals can stand in braces.');
  const value = (name: string) => {
    const given = values[name];
    if (given === undefined) throw new Error(`There is no value for "${name}".`);
    return given;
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
 * Fills in a message: the part of ICU's syntax that the catalogs use, at a twentieth of the weight of
 * all of it. A message that cannot be filled in shows as stored.
 */
export function format(text: string, values: Values, locale: string): string {
  try {
    return fill(text, values, locale);
  } catch (error) {
    console.warn('[i18n] message shown as stored:', text, (error as Error).message);
    return text;
  }
}
