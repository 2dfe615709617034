import { readFileSync } from 'node:fs';
import type { BrowserContext, Page } from '@playwright/test';

/*
 * A made-up language shows each text of the catalogs in brackets. It takes the place of Russian, so
 * what the browser itself writes, such as a month, is Cyrillic: whatever else stands outside of the
 * brackets was never looked up.
 */

const english = JSON.parse(readFileSync(new URL('../src/i18n/en.json', import.meta.url), 'utf8'));
type Tree = { [name: string]: Tree | string };
const bracketed = (node: Tree): Tree =>
  Object.fromEntries(
    Object.entries(node).map(([name, value]) => [
      name,
      typeof value === 'string' ? `⟦${value}⟧` : bracketed(value),
    ]),
  );

export const madeUpLanguage = { language: 'ru' };

export async function speakMadeUpLanguage(context: BrowserContext): Promise<void> {
  const body = `export default ${JSON.stringify(bracketed(english))}`;
  await context.route(/\/assets\/ru-[^/]*\.js$/, (route) =>
    route.fulfill({ contentType: 'text/javascript', body }),
  );
}

/**
 * Returns all texts of the page: those that are seen, that a screen reader says, and that show
 * under a pointer.
 */
const wordsOf = (page: Page) =>
  page.evaluate(() => {
    const texts: string[] = [];
    const walk = document.createTreeWalker(
      document.body,
      NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT,
    );
    for (let node = walk.nextNode(); node; node = walk.nextNode()) {
      const element = node instanceof Element ? node : node.parentElement!;
      if (element.closest('script, style, .icon, body [lang], [hidden]')) continue;
      if (node instanceof Text) {
        texts.push(node.data);
        continue;
      }
      for (const name of ['aria-label', 'title', 'placeholder', 'alt', 'aria-description'])
        texts.push(` \n${element.getAttribute(name) ?? ''}\n`);
    }
    return texts.join('|\n|');
  });

/**
 * Returns the words on the page that are in no catalog. `allowed` are those that may stay as they
 * are.
 */
export async function strangeWords(page: Page, allowed: RegExp): Promise<string[]> {
  let text = await wordsOf(page);
  for (let before = ''; before !== text;) {
    before = text;
    text = text.replace(/⟦[^⟦⟧]*⟧/g, ' ');
  }
  const left = text
    .split(/[|\n⟦⟧]+/)
    .map((part) => part.replace(allowed, ' ').replace(/\s+/g, ' ').trim())
    .filter((part) => /[A-Za-z]{2}/.test(part));
  return [...new Set(left)];
}
