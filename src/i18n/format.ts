import { IntlMessageFormat } from 'intl-messageformat';

export type Values = Record<string, string | number>;

const messages = new Map<string, IntlMessageFormat>();

/** Fills in an ICU message. One that cannot be formatted shows as stored. */
export function format(text: string, values: Values, locale: string): string {
  const id = `${locale}\n${text}`;
  try {
    let message = messages.get(id);
    if (!message) {
      message = new IntlMessageFormat(text, locale, undefined, { ignoreTag: true });
      messages.set(id, message);
    }
    return String(message.format(values));
  } catch (error) {
    console.warn('[i18n] message shown as stored:', text, (error as Error).message);
    return text;
  }
}
