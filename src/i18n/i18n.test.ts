import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { IntlMessageFormat } from 'intl-messageformat';
import { get } from 'svelte/store';
import { expect, test, vi } from 'vitest';
import english from './en.json';
import { format } from './format';
import { quantity } from './quantity';
import {
  chooseInitialLocale,
  dateWords,
  locale,
  LOCALES,
  markup,
  named,
  setLocale,
  t,
  translate,
  type TextKey,
} from '.';

function leaves(node: object, path = ''): [key: TextKey, text: string][] {
  return Object.entries(node).flatMap(([name, value]) =>
    typeof value === 'string'
      ? [[(path + name) as TextKey, value]]
      : leaves(value, `${path}${name}.`),
  );
}
const texts = leaves(english);

type Ast = ReturnType<IntlMessageFormat['getAst']>;
const LITERAL = 0;
const PLURAL = 6;
/** The places of a message for values, each as the name and the kind of its argument. */
const placesOf = (ast: Ast): string[] =>
  ast.flatMap((part) => {
    if (part.type === LITERAL || !('value' in part)) return [];
    const inside = part.type === PLURAL ? Object.values(part.options) : [];
    return [`${part.value}:${part.type}`, ...inside.flatMap(({ value }) => placesOf(value))];
  });
const read = (text: string, language = 'en') =>
  new IntlMessageFormat(text, language, undefined, { ignoreTag: true });
const places = (text: string) => [...new Set(placesOf(read(text).getAst()))].sort();
const names = (text: string) => [...new Set(places(text).map((place) => place.split(':')[0]!))];
const tags = (text: string) => text.match(/<\/?(?:strong|code|br|a)\b/g);
const edges = (text: string) => [text.startsWith(' '), text.endsWith(' ')];

/** What a catalog leaves to English, which signs are not its language's, and who may have them. */
const RULES: Record<string, { lacks?: RegExp; foreign?: RegExp; except?: RegExp }> = {
  en: {},
  de: {
    foreign: /"|—|\.\.\.| [?!:;](\s|$)|\} %|\d%/,
    except:
      /^(settings_diagnostics\.logs_desc_web|settings\.connected_services\.off\.mirror_licence)$/,
  },
  es: { foreign: /[“”„‘’«»–]|^[^¿]*\?|^(?!.*Lose It!)[^¡]*!|[\d}]%/ },
  fr: {
    // What is read as a "pot" isn't written as a "tub".
    lacks:
      /^(?!(nav|routes|common|forgot_password|reset_password|profile|goals|accept_invite|names\.units\.(tub|bar))\b)|^profile\.(genders|last_sign_in|link_needed|unlink_message)/,
    foreign: /[«»“”]|[^ ][:;?!](\s|$)/,
  },
  ru: {
    foreign: /"|[“”„]|[\d}] %/,
    except:
      /^(goals\.toast\.template_applied|settings\.connected_services\.off\.(enable|mirror_licence)|settings_diagnostics\.logs_desc_web)$/,
  },
};

test.each(LOCALES)(
  'the texts in $label are complete, and follow the language’s rules for punctuation',
  async ({ code, load }) => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
    const { lacks, foreign, except } = RULES[code]!;
    const own = new Map<string, string>(leaves((await load()).default));
    for (const [key, text] of texts) {
      const translated = own.get(key);
      own.delete(key);
      if (translated === undefined) {
        expect(key).toMatch(lacks ?? 'in every catalog');
        continue;
      }
      expect(translated.trim(), key).not.toBe('');
      // Not every language has two forms of a unit: "2 pieces" are "2 Stück".
      const free = key.startsWith('names.units.') ? ['count'] : [];
      const needed = (one: string) => names(one).filter((name) => !free.includes(name));
      expect(needed(translated), key).toEqual(needed(text));
      expect([tags(translated), edges(translated)], key).toEqual([tags(text), edges(text)]);
      if (foreign && !except?.test(key)) expect(translated, key).not.toMatch(foreign);
      const whole = read(translated, code);
      for (const value of [0, 1, 1.5, 2, 5, 11, 21, 1234, 12345]) {
        const values = Object.fromEntries(names(text).map((name) => [name, value]));
        if (names(text).length)
          expect(format(translated, values, code), key).toBe(whole.format(values));
      }
    }
    expect([...own.keys()], 'unknown to English').toEqual([]);
    expect(warn).not.toHaveBeenCalled();
  },
);

test('the language chosen last counts, and an unknown one shows English', async () => {
  await Promise.all([setLocale('de'), setLocale('fr')]);
  expect([get(locale), translate('nav.diary'), translate('statistics_page.summary.min')]).toEqual([
    'fr',
    'Journal',
    'Min',
  ]);
  await setLocale('pt');
  expect([get(locale), translate('nav.diary')]).toEqual(['en', 'Diary']);
  await setLocale('ru');
  const waiting = translate('sync.pending_web_changes', { count: 21 });
  expect(waiting).toBe('Нет сети. 21 изменение ждет отправки.');
  expect(translate('food_editor.toast.off_updated', { count: 12345 })).toMatch(
    /^Обновлено 12\s345 значений/,
  );
  await setLocale('en');
});

test.each([
  [1, 'Осталась 1 запись для {Ада}'],
  [3, 'Остались 3 записи для {Ада}'],
  [11, 'Остались 11 записей для {Ада}'],
])('plurals follow the language: %i', (count, text) => {
  const message =
    '{count, plural, one {Осталась # запись для {name}} few {Остались # записи для {name}} other {Остались # записей для {name}}}';
  expect(format(message, { count, name: '{Ада}' }, 'ru')).toBe(text);
});

test('the app never shows a text with missing values', () => {
  const source = fileURLToPath(new URL('..', import.meta.url));
  const open = new Set(texts.filter(([, text]) => names(text).length).map(([key]) => String(key)));
  const raw = readdirSync(source, { recursive: true, encoding: 'utf8' })
    .filter((file) => /(?<!\.test)\.(ts|svelte)$/.test(file))
    .flatMap((file) =>
      [
        ...readFileSync(join(source, file), 'utf8').matchAll(
          /(?:\bt|\$markup|translate)\(\s*'([\w.]+)'\s*\)/g,
        ),
      ]
        .filter(([, key]) => open.has(key!))
        .map(([call]) => `${file}: ${call}`),
    );
  expect(raw).toEqual([]);
});

test.each([
  ['sync.pending_web_changes', 0, 'Offline. Your diary still works and saves here.'],
  ['sync.pending_web_changes', 1, 'Offline. 1 change is waiting to go up.'],
  ['sync.pending_web_changes', 2, 'Offline. 2 changes are waiting to go up.'],
  ['food_editor.toast.off_updated', 1, 'Updated 1 value from Open Food Facts. Save to keep them.'],
] as const)('%s for %i', (key, count, text) => {
  expect(translate(key, { count })).toBe(text);
});

test('missing and broken texts show something useful', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  expect(translate('updates.none', undefined, 'Restart')).toBe('Restart');
  expect(translate('settings.constructor', { count: 1 }, 'Restart {count}')).toBe('Restart 1');
  expect(get(t)('sync.pending_web_changes', {})).toMatch(/^\{count, plural/);
  expect(warn).toHaveBeenCalledOnce();
});

test('amounts are written as usual in each language', async () => {
  const written = () => [
    get(quantity)(1.004, 'slice'),
    get(quantity)(1.5, 'slice'),
    get(quantity)(100, ''),
    get(quantity)(2, 'Riegel'),
    get(quantity)(1, 'scheiben'),
    get(quantity)(2, 'стакан'),
  ];
  expect(written()).toEqual(['1 slice', '1.5 slices', '100g', '2 Riegel', '1 slice', '2 glasses']);
  await setLocale('de');
  expect(written().map((text) => text.replace('\u00a0', ' '))).toEqual([
    '1 Scheibe',
    '1.5 Scheiben',
    '100 g',
    '2 Riegel',
    '1 Scheibe',
    '2 Gläser',
  ]);
  await setLocale('en');
});

test('stored values have names in each language, and people’s own names stay', async () => {
  await setLocale('de');
  expect(
    ['slice', 'Slice', 'Schnitte', 'fl oz', ''].map((unit) => get(named)('units', unit)),
  ).toEqual(['Scheibe', 'Slice', 'Schnitte', 'fl oz', '']);
  await setLocale('ru');
  expect([1, 2, 5, 1.5].map((count) => get(named)('units', 'slice', count))).toEqual([
    'ломтик',
    'ломтика',
    'ломтиков',
    'ломтика',
  ]);
  await setLocale('en');
  expect(get(named)('meals', 'Snacks')).toBe('Snacks');
  expect(['l', 'L'].map((unit) => get(named)('units', unit))).toEqual(['l', 'L']);
});

test('dates have the language’s words and the device’s order', async () => {
  const newYear = () => get(dateWords)(new Date(2026, 0, 1, 12), { month: 'long', day: 'numeric' });
  await setLocale('de');
  expect(newYear()).toBe('1. Januar');
  vi.stubGlobal('navigator', { languages: ['en-GB', 'de-AT'] });
  expect(newYear()).toBe('1. Jänner');
  vi.unstubAllGlobals();
  await setLocale('en');
  expect(newYear()).toBe('January 1');
});

test('values in formatted texts show exactly as they were typed', () => {
  expect(get(markup)('forgot_password.sent', { email: '<b>&"\'' })).toContain(
    '<strong>&lt;b&gt;&amp;&quot;&#39;</strong>',
  );
});

test.each([
  [['en-GB', 'de'], 'en'],
  [['pt-BR'], 'en'],
  [[], 'en'],
])('a browser that speaks %j starts in %s', (languages, code) => {
  expect(chooseInitialLocale(languages)).toBe(code);
});
