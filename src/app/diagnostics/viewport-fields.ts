/**
 * Measures how the browser lays out the page and returns the results as short strings by name.
 * Lengths that CSS knows but scripts can't read directly, such as 100vh and the safe-area insets,
 * are set as styles on hidden elements and read back from their layout. To these come the places
 * of the bars, the focused field and the scroll positions. The first call needs `document.body`,
 * because the hidden elements are appended to it.
 */
const { round } = Math;

/** The browser measures these hidden elements for us. They are made once, at the first use. */
let probes: { vh: HTMLElement; safe: HTMLElement; safeVar: HTMLElement } | undefined;

function probe(style: Partial<CSSStyleDeclaration>): HTMLElement {
  const element = document.createElement('div');
  element.setAttribute('aria-hidden', 'true');
  // The given style is spread last, so the `100vh` of a probe replaces the default height of 0.
  Object.assign(element.style, {
    position: 'fixed',
    top: '0',
    left: '0',
    width: '0',
    height: '0',
    visibility: 'hidden',
    pointerEvents: 'none',
    ...style,
  });
  return document.body.appendChild(element);
}

const inset = (side: string) => `env(safe-area-inset-${side}, 0px)`;

const makeProbes = () => ({
  vh: probe({ height: '100vh' }),
  safe: probe({ padding: ['top', 'right', 'bottom', 'left'].map(inset).join(' ') }),
  safeVar: probe({ paddingBottom: 'var(--safe-bottom, 0px)' }),
});

/**
 * Drops the unit and rounds: "33.6px" gives 34. A length without a number gives NaN, which counts
 * as 0.
 */
const pixels = (length: string) => round(parseFloat(length) || 0);

/**
 * Returns the top and bottom edges within the window, such as "700-764". Only the element's own
 * `display` is checked, so one inside a hidden parent gives "0-0" instead of "hidden".
 */
function box(selector: string): string {
  const element = document.querySelector(selector);
  if (!element) return 'none';
  if (getComputedStyle(element).display === 'none') return 'hidden';
  const { top, bottom } = element.getBoundingClientRect();
  return `${round(top)}-${round(bottom)}`;
}

/**
 * Describes the field as in "input[number].amount 16px", with its first class only. What the
 * person typed is left out.
 */
function focused(): string {
  const field = document.activeElement;
  if (!field?.matches('input, textarea, select')) return 'none';
  const type = field.getAttribute('type');
  const [className] = field.classList;
  const size = getComputedStyle(field).fontSize || '?';
  return `${field.localName}${type ? `[${type}]` : ''}${className ? `.${className}` : ''} ${size}`;
}

const isInstalled = () =>
  matchMedia('(display-mode: standalone)').matches ||
  (navigator as { standalone?: boolean }).standalone === true;

export function viewportFields(): Record<string, string> {
  probes ??= makeProbes();
  const root = document.documentElement;
  const seen = window.visualViewport;
  const safe = getComputedStyle(probes.safe);
  // Its distance to the window's lower edge is negative if it reaches below: a height of 800 and a
  // bottom at 834 give -34.
  const dock = document.querySelector('.bottom-dock');
  const page = document.querySelector('.page-transition');
  return {
    mode: isInstalled() ? 'home-screen' : 'browser',
    iosFix: root.classList.contains('ios-home-screen') ? 'on' : 'off',
    screen: `${screen.width}x${screen.height}`,
    vh: String(round(probes.vh.getBoundingClientRect().height)),
    doc: String(root.scrollHeight),
    win: `${innerWidth}x${innerHeight}`,
    visible: seen ? `${round(seen.width)}x${round(seen.height)}` : 'n/a',
    zoom: seen ? String(round(seen.scale * 100) / 100) : 'n/a',
    offset: seen ? `${round(seen.offsetLeft)},${round(seen.offsetTop)}` : 'n/a',
    safe: [safe.paddingTop, safe.paddingRight, safe.paddingBottom, safe.paddingLeft]
      .map(pixels)
      .join(),
    safeVar: String(pixels(getComputedStyle(probes.safeVar).paddingBottom)),
    dock: box('.bottom-dock'),
    nav: box('.bottom-nav'),
    bar: box('.diary-bottom-bar'),
    dockToBottom: dock ? String(round(innerHeight - dock.getBoundingClientRect().bottom)) : 'n/a',
    focus: focused(),
    scroll: page ? String(round(page.scrollTop)) : 'n/a',
    route: (location.hash || '#/').split('?')[0]!,
  };
}
