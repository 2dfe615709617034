/*
 * Compares the dark and light value of each entry in ACCENTS with the `--accent` that the style
 * sheets set for it.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { ACCENTS } from './accents';

const read = (name: string) =>
  readFileSync(new URL(`../styles/${name}.css`, import.meta.url), 'utf8');

test('each accent colour looks the same in the settings and in the app', () => {
  const rules = read('accents') + read('colours');
  const drawn = (selector: string) =>
    rules
      .split(`:root${selector} {`)[1]
      ?.match(/--accent: (#\w{6})/)?.[1]
      ?.toUpperCase();
  const light = "[data-theme='light']";
  for (const { value, dark, light: day } of ACCENTS) {
    // Mint is the default, so its colours stand under the plain `:root` selector, without an
    // accent attribute.
    const own = value === 'mint' ? '' : `[data-accent='${value}']`;
    expect([value, drawn(own), drawn(light + own)]).toEqual([value, dark, day]);
  }
});
