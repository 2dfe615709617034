// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { pause } from '@/platform/pause';
import { followTranslation } from './translation';

followTranslation();

test.each<[how: string, replace: (text: ChildNode, translation: Element) => void]>([
  ['at once', (text, translation) => text.replaceWith(translation)],
  [
    'in two steps',
    (text, translation) => {
      // Gives the observer two records instead of one. The removal then adds no node, so the
      // translation is found as the text's previous sibling.
      text.before(translation);
      text.remove();
    },
  ],
])('a text that was replaced %s comes back when people want the original', async (_, replace) => {
  document.body.innerHTML = '<p>Today</p>';
  const place = document.querySelector('p')!;
  const text = place.firstChild!;
  const translation = document.createElement('font');
  translation.textContent = 'Danas';
  replace(text, translation);
  // The observer runs only after the current code has finished. By then it has put the text back,
  // emptied, before the element, so the text is connected while the paragraph reads just "Danas".
  await pause(0);
  expect(place.textContent).toBe('Danas');
  expect(text.isConnected).toBe(true);
  translation.replaceWith(text);
  await pause(0);
  expect(place.textContent).toBe('Today');
});
