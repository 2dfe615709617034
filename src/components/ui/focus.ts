const REACHABLE =
  'a[href], button:not(:disabled), input:not(:disabled), select:not(:disabled), textarea:not(:disabled), [tabindex]:not([tabindex="-1"])';
const stack: HTMLElement[] = [];

/**
 * Keeps the keyboard inside the topmost of the overlays. Answers how to end that, which gives the
 * focus back to where it was.
 */
export function holdFocus(element: HTMLElement, onEscape: () => void): () => void {
  const before = document.activeElement;
  stack.push(element);
  if (!element.contains(before)) element.focus({ preventScroll: true });

  function onKey(event: KeyboardEvent) {
    if (stack.at(-1) !== element) return;
    if (event.key === 'Escape') {
      event.stopPropagation();
      onEscape();
    }
    if (event.key !== 'Tab') return;
    const stops = [...element.querySelectorAll<HTMLElement>(REACHABLE)].filter(
      (stop) => stop.getClientRects().length,
    );
    const edge = event.shiftKey ? stops[0] : stops.at(-1);
    const active = document.activeElement;
    if (active !== element && element.contains(active) && active !== edge) return;
    event.preventDefault();
    (event.shiftKey ? stops.at(-1) : stops[0])?.focus();
  }
  document.addEventListener('keydown', onKey, true);
  return () => {
    document.removeEventListener('keydown', onKey, true);
    stack.splice(stack.indexOf(element), 1);
    if (before instanceof HTMLElement && before.isConnected) before.focus({ preventScroll: true });
  };
}
