/*
 * Writes the measured fields to the console as one line, at the start and after events that can
 * move the layout, but only while verbose logging is on. Most events pass through `soon`, which
 * waits until they pause and then calls `snapshot`; focusing a field calls it at once. `snapshot`
 * remembers the last logged shape to leave out repeats.
 */
import { isVerboseLogging } from './lines';
import { viewportFields } from './viewport-fields';

/**
 * When a screen looks wrong on somebody's device, this log shows the sizes and places that its
 * browser reported.
 */

/** These events also fire when nothing has moved, so they are logged only if something has. */
const QUIET = ['visible-area', 'resize', 'scroll-stop'];
const FIELDS = 'input, textarea, select';

let installed = false;
let lastShape = '';
/**
 * One timer for each reason, so that a resize doesn't cancel the waiting snapshot of a rotation.
 */
const timers = new Map<string, ReturnType<typeof setTimeout>>();

function snapshot(reason: string): void {
  if (!isVerboseLogging()) return;
  try {
    const fields = Object.entries(viewportFields());
    // The route is left out, so a new address alone doesn't count as a change of the layout.
    const shape = fields.flatMap(([name, value]) => (name === 'route' ? [] : [value])).join('|');
    if (shape === lastShape && QUIET.includes(reason)) return;
    lastShape = shape;
    console.info(
      `[viewport] ${reason} ${fields.map(([name, value]) => `${name}=${value}`).join(' ')}`,
    );
  } catch (error) {
    console.warn('[viewport] snapshot failed:', (error as Error).message);
  }
}

/**
 * Each call restarts the wait for its reason: a burst of resize events gives one snapshot, 250 ms
 * after the last.
 */
function soon(reason: string, delay: number): void {
  if (!isVerboseLogging()) return;
  clearTimeout(timers.get(reason));
  timers.set(reason, setTimeout(snapshot, delay, reason));
}

export function installViewportLogger(): void {
  if (installed) return;
  installed = true;
  const isField = ({ target }: Event) => target instanceof Element && target.matches(FIELDS);

  window.visualViewport?.addEventListener('resize', () => soon('visible-area', 250));
  window.visualViewport?.addEventListener('scroll', () => soon('visible-area', 250));
  window.addEventListener('resize', () => soon('resize', 250));
  window.addEventListener('orientationchange', () => soon('rotate', 600));
  window.addEventListener('hashchange', () => soon('page', 500));
  document.addEventListener('focusin', (event) => isField(event) && snapshot('focus'));
  document.addEventListener('focusout', (event) => isField(event) && soon('blur', 400));
  document.addEventListener('visibilitychange', () => !document.hidden && soon('return', 400));
  // Scroll events of inner elements don't bubble, so only capturing lets the document hear them.
  document.addEventListener('scroll', () => soon('scroll-stop', 700), {
    capture: true,
    passive: true,
  });

  snapshot('boot');
  soon('start', 1500);
}
