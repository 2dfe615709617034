import { restoreScroll } from '@/components/ui/scroll';

/**
 * A browser brings back where the window was scrolled to, but screens scroll inside the shell. So
 * each entry of the history keeps the place that its screen was left at.
 */
interface Entry {
  scrolled?: number;
}
const SETTLED = 100;
/** In frames. */
const GROWS_FOR = 120;

export function keepScroll(scroller: HTMLElement): () => void {
  let timer: ReturnType<typeof setTimeout>;
  function onScroll() {
    const address = location.hash;
    clearTimeout(timer);
    timer = setTimeout(() => {
      const entry: Entry = { ...history.state, scrolled: scroller.scrollTop };
      if (location.hash === address) history.replaceState(entry, '');
    }, SETTLED);
  }
  scroller.addEventListener('scroll', onScroll, { passive: true });
  return () => {
    clearTimeout(timer);
    scroller.removeEventListener('scroll', onScroll);
  };
}

export const returnToPlace = (scroller: HTMLElement) =>
  restoreScroll(scroller, (history.state as Entry | null)?.scrolled, GROWS_FOR);
