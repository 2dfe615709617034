const REACHABLE =
  'a[href], button:not(:disabled), input:not(:disabled), select:not(:disabled), textarea:not(:disabled), summary, [tabindex]:not([tabindex="-1"])';

const PAUSE = 250;

interface Held {
  element: HTMLElement;
  before: Element | null;
}
const stack: Held[] = [];
/** The overlay that was just closed. Undefined as soon as the focus is back where it was before. */
let leaving: Held | undefined;

const reachable = (element: HTMLElement) =>
  [...element.querySelectorAll<HTMLElement>(REACHABLE)].filter(
    (stop) => stop.tabIndex >= 0 && stop.getClientRects().length && !stop.closest('[inert]'),
  );

/**
 * Keeps the keyboard inside the topmost overlay. The focus begins at the element with
 * `data-autofocus`, or the first field in it, or else at the dialog. If it was set earlier, it is
 * lost when the overlay moves into the body. Returns a function that ends this and puts the focus
 * back.
 */
export function holdFocus(element: HTMLElement, before: Element | null): () => void {
  const isFromThere = !before || before === document.body || leaving?.element.contains(before);
  const held: Held = { element, before: leaving && isFromThere ? leaving.before : before };
  stack.push(held);
  if (!element.contains(document.activeElement)) {
    const marked = element.querySelector<HTMLElement>('[data-autofocus]');
    const first = marked?.matches(REACHABLE) ? marked : marked && reachable(marked)[0];
    const dialog = element.querySelector<HTMLElement>('[role$="dialog"]');
    (first ?? dialog ?? element).focus({ preventScroll: true });
    if (first instanceof HTMLInputElement) first.select();
  }

  function onKey(event: KeyboardEvent) {
    if (stack.at(-1) !== held || event.defaultPrevented) return;
    if (event.key !== 'Tab') return;
    const stops = reachable(element);
    const active = document.activeElement;
    const edge = event.shiftKey ? stops[0] : stops.at(-1);
    if (stops.includes(active as HTMLElement) && active !== edge) return;
    event.preventDefault();
    (event.shiftKey ? stops.at(-1) : stops[0])?.focus();
  }
  addEventListener('keydown', onKey);

  return () => {
    removeEventListener('keydown', onKey);
    stack.splice(stack.indexOf(held), 1);
    // If another overlay was opened from this one, it now returns the focus to the place from which
    // this one was opened.
    for (const other of stack) if (element.contains(other.before)) other.before = held.before;
    leaving = held;
    // This waits a moment, because the second of two quick presses of Enter must not reach the
    // button that opened the overlay.
    setTimeout(() => {
      if (leaving === held) leaving = undefined;
      const active = document.activeElement;
      const free = !active || active === document.body || element.contains(active);
      if (free && held.before instanceof HTMLElement) held.before.focus({ preventScroll: true });
    }, PAUSE);
  };
}
