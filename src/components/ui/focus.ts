const REACHABLE =
  'a[href], button:not(:disabled), input:not(:disabled), select:not(:disabled), textarea:not(:disabled), summary, [tabindex]:not([tabindex="-1"])';

/** Where a phone shows its keyboard. */
const FIELD = 'input, textarea, select, [contenteditable]';

const PAUSE = 250;

/** An element and its ancestors, each with itself and its siblings in their order. */
type Place = { element: Element; siblings: Element[] }[];

interface Held {
  element: HTMLElement;
  before: Place;
  /** Puts the focus back. Once it is there, this does nothing. */
  giveBack: () => void;
}
const stack: Held[] = [];
/** The overlay that was just closed. Undefined as soon as the focus is back where it was before. */
let leaving: Held | undefined;
/** Where somebody who uses the keyboard is. Undefined after a tap or a click. */
let current: Place | undefined;
/** The field that got the focus last without the Tab key, and the button that was pressed before. */
let led: { field: Element; from: Element } | undefined;

/** Whether the person uses a real keyboard at the moment. */
export const usesKeyboard = () => !!current;

const isReachable = (stop: HTMLElement) =>
  stop.tabIndex >= 0 && !!stop.getClientRects().length && !stop.closest('[inert]');
const reachable = (element: HTMLElement) =>
  [...element.querySelectorAll<HTMLElement>(REACHABLE)].filter(isReachable);

function placeOf(element: Element | null): Place {
  const place: Place = [];
  for (let at = element; at && at !== document.body; at = at.parentElement)
    place.push({ element: at, siblings: [...(at.parentElement?.children ?? [])] });
  return place;
}

const follows = (one: Element, other: Element) =>
  !!(other.compareDocumentPosition(one) & Node.DOCUMENT_POSITION_FOLLOWING);

/**
 * Finds what has taken the place of something that is gone: the next row of a list, what is shown
 * instead, or else the last button before it.
 */
function standIn(place: Place): HTMLElement | undefined {
  const level = place.findIndex(({ element }) => element.isConnected);
  const gone = place[level - 1];
  const around = place[level]?.element.closest<HTMLElement>('main, [role$="dialog"]');
  if (!gone || !around) return;
  const here = place[level]!.element;
  const { element, siblings } = gone;
  // A button may have opened a form. Once that closes, the person is at the button again.
  if (led && element.contains(led.field) && reachable(around).includes(led.from as HTMLElement))
    return led.from as HTMLElement;
  const stays = siblings.some((sibling) => sibling.parentElement === here);
  const position = stays ? siblings.indexOf(element) : 0;
  const next = here.children[Math.min(position, here.children.length - 1)] ?? here;
  const stops = reachable(around);
  return (
    stops.find((stop) => next.contains(stop)) ??
    stops.findLast((stop) => follows(next, stop)) ??
    stops[0] ??
    around
  );
}

/** Focuses the element again, or what has taken its place. */
function returnTo(place: Place) {
  const [last] = place;
  const stop = last?.element.isConnected ? last.element : standIn(place);
  if (stop instanceof HTMLElement) stop.focus({ preventScroll: true });
}

/**
 * Keeps the keyboard inside the topmost overlay. The focus begins at the element with
 * `data-autofocus`, or the first field in it, or else at the dialog. If it was set earlier, it is
 * lost when the overlay moves into the body. Returns a function that ends this and puts the focus
 * back.
 */
export function holdFocus(element: HTMLElement, before: Element | null): () => void {
  const isFromThere = !before || before === document.body || leaving?.element.contains(before);
  // The button that opened it may be gone or disabled by now.
  const here = before && before !== document.body ? placeOf(before) : (current ?? []);
  const held: Held = {
    element,
    before: leaving && isFromThere ? leaving.before : here,
    giveBack() {
      if (leaving === held) leaving = undefined;
      const active = document.activeElement;
      const free = !active || active === document.body || element.contains(active);
      // Somebody may have pressed another button meanwhile, which is gone by now.
      const isHere = !current?.length || current.some((one) => one.element === element);
      if (!free || !isHere) return;
      current &&= held.before;
      returnTo(held.before);
    },
  };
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
    // From a button that is disabled by now, people go on to the next one.
    const last = current?.[0]?.element;
    const from = !element.contains(active) && element.contains(last ?? null) ? last : undefined;
    const next = event.shiftKey
      ? (from && stops.findLast((stop) => follows(from, stop))) || stops.at(-1)
      : (from && stops.find((stop) => follows(stop, from))) || stops[0];
    next?.focus();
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
    setTimeout(held.giveBack, PAUSE);
  };
}

/**
 * Gives people who use the keyboard the focus back if what had it disappears or is disabled, such as
 * the button that they have just pressed. After a tap nothing happens, because the focus could open
 * a phone's keyboard.
 */
export function keepFocus(): void {
  let isLost = false;
  let timer: number | undefined;
  let pressed: Element | null = null;
  let isTabbing = false;

  const isNowhere = () => {
    const active = document.activeElement;
    return !active || active === document.body || active.matches(':disabled');
  };
  const isOff = (element: Element) =>
    !element.isConnected || element.matches(':disabled') || !!element.closest('[inert]');

  function look() {
    if (!current?.length || !isNowhere()) return;
    // If a field gave up the focus by itself, it is still there.
    isLost ||= isOff(current[0]!.element);
    // An overlay or a new screen may set the focus. And the second of two quick presses of Enter must
    // not reach what is here now.
    if (isLost) timer ??= window.setTimeout(giveBack, PAUSE);
  }
  function giveBack() {
    clearTimeout(timer);
    timer = undefined;
    if (!isLost || !current || !isNowhere()) return;
    // An overlay that is closing comes first.
    if (leaving) look();
    else returnTo(current);
  }
  const changes = new MutationObserver(look);

  function onfocusin({ target }: FocusEvent) {
    if (!current) return;
    const [last] = current;
    const field = target as Element;
    if (last && !isTabbing && field.matches(FIELD)) led = { field, from: last.element };
    current = placeOf(field);
    isLost = false;
    // Browsers scroll only to what is out of view as a whole.
    if (isTabbing && field.matches('.chip'))
      field.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }
  function onkeydown(event: KeyboardEvent) {
    isTabbing = event.key === 'Tab';
    // Tab goes on from where the focus belongs, also before the pause is over.
    if (isTabbing) {
      leaving?.giveBack();
      giveBack();
    }
    const active = document.activeElement;
    // A key that is held down works only where it was pressed.
    if (!event.repeat) pressed = active;
    else if (event.key === 'Enter' && active !== pressed) event.preventDefault();

    // The keys on a phone's screen are taps.
    const isTyped = active?.matches(FIELD) && !matchMedia('(pointer: fine)').matches;
    if (isTyped) return;
    if (!current)
      changes.observe(document.body, {
        subtree: true,
        childList: true,
        attributeFilter: ['disabled', 'inert'],
      });
    if (!isNowhere()) current = placeOf(active);
    current ??= [];
  }
  function onpointerdown() {
    changes.disconnect();
    current = undefined;
    isLost = false;
  }
  addEventListener('focusin', onfocusin);
  addEventListener('keydown', onkeydown, { capture: true });
  addEventListener('pointerdown', onpointerdown, { capture: true });
}
