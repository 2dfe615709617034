import type { Attachment } from 'svelte/attachments';

const isScreen = (element: Element) => element.classList.contains('page-transition');

function scrolls(element: Element): boolean {
  const { overflowY } = getComputedStyle(element);
  return /^(auto|scroll)$/.test(overflowY) && element.scrollHeight > element.clientHeight;
}

/**
 * Returns the element that scrolls the screen around an element. Returns null if only the window
 * scrolls.
 */
export function findScrollContainer(element?: Element | null): Element | null {
  if (typeof document === 'undefined') return null;
  for (let one = element; one; one = one.parentElement)
    if (isScreen(one) || scrolls(one)) return one;
  return document.querySelector('.page-transition');
}

const scrollerOf = (element?: Element | null) =>
  findScrollContainer(element) ?? document.scrollingElement;

/** Returns how far the screen around an element is scrolled down. */
export const readScroll = (element?: Element | null) => scrollerOf(element)?.scrollTop ?? 0;

/**
 * Scrolls back to an earlier position, again and again while the content is still growing. It stops
 * if the person does something. Returns a function that stops it, too.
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

/** Scrolls an element into view when it appears. */
export const showUp: Attachment = (element) => {
  const frame = requestAnimationFrame(() => element.scrollIntoView({ block: 'nearest' }));
  return () => cancelAnimationFrame(frame);
};

/**
 * Attach this to a header that stays at the top. If the keyboard moves the focus to a field, the
 * field is scrolled to a place below the header, and not under it.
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
