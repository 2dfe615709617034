// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { focusQuantityInput } from './focus-quantity';
import { readScroll, restoreScroll } from './scroll';

// The columns are the position, the frames until the list has its full length, and the frames that
// are asked for. A position of 900 is never reached, so all 20 attempts are used.
test.each([
  ['lands once the list is long enough', 300, 3, 3],
  ['gives up beyond its end', 900, 3, 20],
  ['does nothing at the top', 0, 0, 0],
])('going back to a place in a list %s', (_, position, growing, frames) => {
  document.body.innerHTML = '<main class="page-transition"><p></p></main>';
  const list = document.querySelector('p')!;
  let asked = 0;
  let top = 0;
  // Acts like a browser, which limits scrollTop to the end of the content: 100 at first, and 500
  // once the list has grown.
  Object.defineProperty(list.parentElement, 'scrollTop', {
    get: () => top,
    set: (to: number) => (top = Math.min(to, asked < growing ? 100 : 500)),
  });
  // Runs each frame at once, so all attempts are over when restoreScroll returns.
  vi.stubGlobal('requestAnimationFrame', (run: () => void) => {
    asked++;
    run();
  });
  restoreScroll(list, position);
  expect([asked, readScroll(list)]).toEqual([frames, Math.min(position, 500)]);
  vi.unstubAllGlobals();
});

test('a sheet puts the cursor in the amount that people change most', () => {
  const sheet = document.createElement('div');
  expect(focusQuantityInput(sheet, 'servings')).toBeNull();
  sheet.innerHTML = '<input><input inputmode="decimal" name="first">';
  expect(focusQuantityInput(sheet, 'portion')!.name).toBe('first');
  sheet.innerHTML +=
    '<input data-field="portion" name="portion"><input data-field="servings" name="servings">';
  expect(focusQuantityInput(sheet, 'portion')!.name).toBe('portion');
  // No field has this name, so the servings are chosen, although two other decimal fields come
  // before them.
  expect(focusQuantityInput(sheet, 'anything')!.name).toBe('servings');
});
