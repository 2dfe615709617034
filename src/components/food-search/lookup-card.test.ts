// @vitest-environment jsdom
import { flushSync, mount, unmount } from 'svelte';
import { expect, onTestFinished, test, vi } from 'vitest';

// This must run before the imports are evaluated, so that modules which call matchMedia while
// loading find it. jsdom has none of its own.
vi.hoisted(() =>
  Object.assign(window, { matchMedia: () => ({ matches: true, addEventListener() {} }) }),
);
import LookupCard from './LookupCard.svelte';

test('only a slow lookup shows that it is working', () => {
  vi.useFakeTimers();
  const card = mount(LookupCard, { target: document.body, props: { barcode: '4012345' } });
  onTestFinished(() => {
    vi.useRealTimers();
    return unmount(card);
  });
  const shown = () => {
    flushSync();
    return document.body.textContent;
  };
  shown();
  // The two steps pin the limit: nothing at 399 ms, the barcode at 400.
  vi.advanceTimersByTime(399);
  expect(shown()).not.toContain('4012345');
  vi.advanceTimersByTime(1);
  expect(shown()).toContain('4012345');
});
