import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { IntlMessageFormat } from 'intl-messageformat';
import { get } from 'svelte/store';
import { expect, test, vi } from 'vitest';
import english from './en.json';
import { format } from './format';
import { chooseInitialLocale, markup, t, translate, type TextKey } from '.';

function leaves(node: object, path = ''): [key: TextKey, text: string][] {
  return Object.entries(node).flatMap(([name, value]) =>
    typeof value === 'string'
      ? [[(path + name) as TextKey, value]]
      : leaves(value, `${path}${name}.`),
  );
}
const texts = leaves(english);
const places = (text: string) => [...text.matchAll(/\{(\w+)/g)].map(([, name]) => name!);

test('every English text is there and takes its values as ICU says', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  expect(texts.length).toBeGreaterThanOrEqual(1757);
  for (const [key, text] of texts) {
    expect(text, key).not.toBe('');
    const names = places(text);
    if (!names.length) continue;
    const whole = new IntlMessageFormat(text, 'en', undefined, { ignoreTag: true });
    for (const value of [0, 1, 2, 1234]) {
      const values = Object.fromEntries(names.map((name) => [name, value]));
      expect(translate(key, values), key).toBe(whole.format(values));
    }
  }
  expect(warn).not.toHaveBeenCalled();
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

test('a text with places for values is never asked for without them', () => {
  const source = fileURLToPath(new URL('..', import.meta.url));
  const open = new Set(texts.filter(([, text]) => places(text).length).map(([key]) => String(key)));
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

test('what is missing or broken still says something', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  expect(translate('updates.none', undefined, 'Restart')).toBe('Restart');
  expect(translate('settings.constructor', { count: 1 }, 'Restart {count}')).toBe('Restart 1');
  expect(get(t)('sync.pending_web_changes', {})).toMatch(/^\{count, plural/);
  expect(warn).toHaveBeenCalledOnce();
});

test('a value inside markup shows exactly as typed', () => {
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
