import { restoreScroll } from '@/components/ui/scroll';

/**
 * Browsers restore how far the window was scrolled, but in this app the screens scroll. So each
 * entry of the history contains how far its screen was scrolled.
 */
interface Entry {
  scrolled?: number;
}
const SETTLED = 100;
/** The number of frames in which a screen may still grow. */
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
