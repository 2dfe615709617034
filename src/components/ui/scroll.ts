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

/** Scrolls back to where the screen was, and again while its content is still growing. */
export function restoreScroll(
  element: Element | null | undefined,
  position: number | null,
  attempts = 20,
): void {
  const scroller = scrollerOf(element);
  if (!scroller || !position || position < 0) return;
  scroller.scrollTop = position;
  if (attempts > 0 && Math.abs(scroller.scrollTop - position) > 2)
    requestAnimationFrame(() => restoreScroll(element, position, attempts - 1));
}
