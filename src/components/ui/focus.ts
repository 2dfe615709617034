const REACHABLE =
  'a[href], button:not(:disabled), input:not(:disabled), select:not(:disabled), textarea:not(:disabled), summary, [tabindex]:not([tabindex="-1"])';

const PAUSE = 250;

/** An element and its ancestors, each with its position among its siblings. */
type Place = { element: Element; position: number }[];

interface Held {
  element: HTMLElement;
  before: Place;
}
const stack: Held[] = [];
/** The overlay that was just closed. Undefined as soon as the focus is back where it was before. */
let leaving: Held | undefined;

const reachable = (element: HTMLElement) =>
  [...element.querySelectorAll<HTMLElement>(REACHABLE)].filter(
    (stop) => stop.tabIndex >= 0 && stop.getClientRects().length && !stop.closest('[inert]'),
  );

function placeOf(element: Element | null): Place {
  const place: Place = [];
  for (let at = element; at && at !== document.body; at = at.parentElement)
    place.push({ element: at, position: [...(at.parentElement?.children ?? [])].indexOf(at) });
  return place;
}

/** Focuses the element again. If its row was deleted, the row that has taken its place gets the focus. */
function returnTo(place: Place) {
  const level = place.findIndex(({ element }) => element.isConnected);
  const here = place[level]?.element;
  if (!(here instanceof HTMLElement)) return;
  const gone = place[level - 1];
  if (!gone) return here.focus({ preventScroll: true });
  if (!here.closest('main, [role$="dialog"]')) return;
  const next = here.children[Math.min(gone.position, here.children.length - 1)];
  const [stop] = [next, here].flatMap((one) => (one instanceof HTMLElement ? reachable(one) : []));
  stop?.focus({ preventScroll: true });
}

/**
 * Keeps the keyboard inside the topmost overlay. The focus begins at the element with
 * `data-autofocus`, or the first field in it, or else at the dialog. If it was set earlier, it is
 * lost when the overlay moves into the body. Returns a function that ends this and puts the focus
 * back.
 */
export function holdFocus(element: HTMLElement, before: Element | null): () => void {
  const isFromThere = !before || before === document.body || leaving?.element.contains(before);
  const held: Held = { element, before: leaving && isFromThere ? leaving.before : placeOf(before) };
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
    for (const other of stack)
      if (element.contains(other.before[0]?.element ?? null)) other.before = held.before;
    leaving = held;
    // This waits a moment, because the second of two quick presses of Enter must not reach the
    // button that opened the overlay.
    setTimeout(() => {
      if (leaving === held) leaving = undefined;
      const active = document.activeElement;
      const free = !active || active === document.body || element.contains(active);
      if (free) returnTo(held.before);
    }, PAUSE);
  };
}
