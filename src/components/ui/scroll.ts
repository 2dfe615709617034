import type { Attachment } from 'svelte/attachments';

const isScreen = (element: Element) => element.classList.contains('page-transition');

function scrolls(element: Element): boolean {
  const { overflowY } = getComputedStyle(element);
  return /^(auto|scroll)$/.test(overflowY) && element.scrollHeight > element.clientHeight;
}

/** What scrolls the screen that holds an element; null where only the window does. */
export function findScrollContainer(element?: Element | null): Element | null {
  if (typeof document === 'undefined') return null;
  for (let one = element; one; one = one.parentElement)
    if (isScreen(one) || scrolls(one)) return one;
  return document.querySelector('.page-transition');
}

const scrollerOf = (element?: Element | null) =>
  findScrollContainer(element) ?? document.scrollingElement;

/** How far down the screen that holds an element is scrolled. */
export const readScroll = (element?: Element | null) => scrollerOf(element)?.scrollTop ?? 0;

/**
 * Scrolls back to where the screen was, and again while its content is still growing, unless the person does
 * something first. Returns a function that stops it.
 */
export function restoreScroll(
  element: Element | null | undefined,
  position: number | null | undefined,
  attempts = 20,
): () => void {
  const scroller = scrollerOf(element);
  const stop = new AbortController();
  const end = () => stop.abort();
  if (!scroller || !position || position < 0) return end;
  for (const sign of ['pointerdown', 'wheel', 'keydown'])
    addEventListener(sign, end, { signal: stop.signal, passive: true });

  function go(left: number) {
    if (stop.signal.aborted) return;
    scroller!.scrollTop = position!;
    const short = Math.abs(scroller!.scrollTop - position!) > 2;
    if (left > 0 && short) requestAnimationFrame(() => go(left - 1));
    else end();
  }
  go(attempts);
  return end;
}

/** Scrolls an element that appears out of sight into view. */
export const showUp: Attachment = (element) => {
  const frame = requestAnimationFrame(() => element.scrollIntoView({ block: 'nearest' }));
  return () => cancelAnimationFrame(frame);
};

/**
 * For a header that stays at the top: a field that the keyboard reaches is scrolled to below the header, not
 * under it.
 */
export const coversTop: Attachment<HTMLElement> = (header) => {
  const observer = new ResizeObserver(() => {
    const stays = getComputedStyle(header).position === 'sticky';
    const height = stays ? `${header.offsetHeight}px` : '';
    header
      .closest<HTMLElement>('.page-transition')
      ?.style.setProperty('scroll-padding-top', height);
  });
  observer.observe(header);
  return () => observer.disconnect();
};
