import { motionTime } from '@/components/ui/motion';
import { foldSearchText } from '@/domain/search';
import { queryOf } from './search';

const SETTLED = 60;
const SHOWN = 2200;

/** Returns the innermost row that contains the text, or else the group whose heading does. */
function findPlace(section: HTMLElement, query: string): HTMLElement | undefined {
  for (const kind of ['.setting-row, li, .row', '.group']) {
    const says = [...section.querySelectorAll<HTMLElement>(kind)].filter(({ textContent }) =>
      foldSearchText(textContent).includes(query),
    );
    if (says[0]) return says.reduce((outer, one) => (outer.contains(one) ? one : outer));
  }
}

/**
 * Scrolls to the first row that contains the text, and highlights it for a moment. The keyboard
 * continues from there, unless the focus is already somewhere else.
 */
export function highlight(section: HTMLElement, text: string): (() => void) | void {
  const query = queryOf(text);
  if (!query) return;
  let place: HTMLElement | undefined;
  const dim = () => place?.classList.remove('deep-link-highlight');
  let timer = setTimeout(() => {
    place = findPlace(section, query);
    place?.scrollIntoView({ behavior: motionTime(1) ? 'smooth' : 'instant', block: 'center' });
    place?.classList.add('deep-link-highlight');
    if (place && document.activeElement === section) {
      place.tabIndex = -1;
      place.focus({ preventScroll: true });
    }
    timer = setTimeout(dim, SHOWN);
  }, SETTLED);
  return () => {
    clearTimeout(timer);
    dim();
  };
}
