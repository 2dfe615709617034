// @vitest-environment jsdom
import { beforeAll, expect, test } from 'vitest';
import { guardDoubleTaps } from './double-taps';

// The listeners sit on the window and stay for the whole file, so the guard is installed once. It
// also keeps its last tap from one test to the next.
beforeAll(guardDoubleTaps);

/** Each removes its row, and the next row takes its place. Here all things are at one place. */
function crosses(count: number) {
  // jsdom gives each element a box of zeros and each click the coordinates 0, 0, so every click
  // counts as being at the last place.
  document.body.innerHTML = '<button></button>'.repeat(count);
  for (const cross of document.querySelectorAll('button')) cross.onclick = () => cross.remove();
}

/**
 * Runs on across the tests. A time that started again at 0 would make a new test's first tap look
 * quick.
 */
let now = 0;
function click(pointerType: string, after: number, detail: number) {
  now += after;
  const options = { bubbles: true, cancelable: true, detail };
  const event = Object.assign(new MouseEvent('click', options), { pointerType });
  // `timeStamp` has only a getter, so an own property has to hide it.
  Object.defineProperty(event, 'timeStamp', { value: now });
  document.querySelector('button')!.dispatchEvent(event);
}

// With 6 buttons, five quick clicks remove 4, because the second is swallowed, and 2 are left. A
// pause of 400 is over the guard's 350, so five calm taps remove 5.
test.each<[what: string, pointer: string, pause: number, details: number[], left: number]>([
  ['a double click removes one', 'mouse', 200, [1, 2], 5],
  ['of five quick clicks only the second is none', 'mouse', 200, [1, 2, 3, 4, 5], 2],
  ['a double tap removes one', 'touch', 200, [1, 1], 5],
  ['of five quick taps only the second is none', 'touch', 150, [1, 1, 1, 1, 1], 2],
  ['calm taps all count, however the browser counts them', 'touch', 400, [1, 2, 3, 1, 2], 1],
])('%s', (_, pointer, pause, details, left) => {
  crosses(6);
  // The first click comes 5000 after the previous test's last one, so it begins a new series.
  for (const [place, detail] of details.entries()) click(pointer, place ? pause : 5000, detail);
  expect(document.querySelectorAll('button')).toHaveLength(left);
});
