import type { TextKey, Voice } from '@/domain/text-key';
import { format, type TextValues } from '@/i18n/format';
import { keyOfName } from '@/i18n/name-keys';
import de from '@/i18n/de.json' with { type: 'json' };
import en from '@/i18n/en.json' with { type: 'json' };
import es from '@/i18n/es.json' with { type: 'json' };
import fr from '@/i18n/fr.json' with { type: 'json' };
import ru from '@/i18n/ru.json' with { type: 'json' };

type Tree = { [name: string]: Tree | string };
const CATALOGS: Record<string, Tree> = { en, de, es, fr, ru };

function find(catalog: Tree | undefined, key: string): string | undefined {
  const text = key
    .split('.')
    .reduce<Tree | string | undefined>(
      (node, name) => (typeof node === 'object' ? node[name] : undefined),
      catalog,
    );
  return typeof text === 'string' ? text : undefined;
}

/**
 * Returns a text for somebody who isn't looking at the page, for a letter or a push message. It is
 * in English if the language lacks it.
 */
export function say(language: string, key: TextKey, values: TextValues = {}): string {
  const own = Object.hasOwn(CATALOGS, language) ? find(CATALOGS[language], key) : undefined;
  return format(own ?? find(en, key) ?? key, values, own === undefined ? 'en' : language);
}

/** Writes texts, names and numbers for messages to somebody in their language. */
export const voiceIn = (language: string): Voice => ({
  say: (key, values) => say(language, key, values),
  nameOf(kind, value, count = 1) {
    const key = keyOfName(kind, value, (one) => find(en, one));
    // What people have named themselves stays as they wrote it.
    return key ? say(language, key as TextKey, { count }) : value;
  },
  number: (value, minimumFractionDigits = 0) =>
    value.toLocaleString(Object.hasOwn(CATALOGS, language) ? language : 'en', {
      minimumFractionDigits,
    }),
});
