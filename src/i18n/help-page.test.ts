import { readFileSync } from 'node:fs';
import { get } from 'svelte/store';
import { expect, test } from 'vitest';
import { setLocale } from '.';
import { HELP_LANGUAGES, helpPage } from './help-page';

/** Returns the lines that people copy, such as those for a proxy. */
const linesIn = (page: string) =>
  [...page.matchAll(/<pre><code>(.+?)<\/code>/gs)].map(([, it]) => it);
const idsIn = (page: string) => [...page.matchAll(/ id="([\w-]+)"/g)].map(([, id]) => id);

test.each(['en', ...HELP_LANGUAGES])('the help pages of %s are whole', async (language) => {
  for (const name of ['adaptive-goal', 'sign-in', 'smart-log'] as const) {
    await setLocale(language);
    const page = readFileSync(`public/${get(helpPage)(name)}`, 'utf8');
    expect(page).toContain(`<html lang="${language}">`);
    const english = readFileSync(`public/help/${name}.html`, 'utf8');
    // Links of the app lead to these places.
    expect(idsIn(page)).toEqual(idsIn(english));
    expect(linesIn(page)).toEqual(linesIn(english));
    for (const lines of linesIn(page)) expect(readFileSync('DEPLOY.md', 'utf8')).toContain(lines);
  }
  await setLocale('en');
});
