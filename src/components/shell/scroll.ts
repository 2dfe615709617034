/**
 * A browser brings back where the window was scrolled to, but screens scroll inside the shell. So
 * each entry of the history keeps the place that its screen was left at.
 */
interface Entry {
  scrolled?: number;
}
const SETTLED = 100;
const GROWS_FOR = 2000;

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

/** Goes there again as soon as the screen is long enough, unless the person is quicker. */
export function restoreScroll(scroller: HTMLElement): () => void {
  const top = (history.state as Entry | null)?.scrolled;
  if (!top) return () => {};
  const stop = new AbortController();
  const { signal } = stop;
  for (const sign of ['pointerdown', 'wheel', 'keydown'])
    addEventListener(sign, () => stop.abort(), { signal, passive: true });

  const giveUp = performance.now() + GROWS_FOR;
  function go() {
    if (signal.aborted) return;
    scroller.scrollTop = top!;
    if (Math.abs(scroller.scrollTop - top!) < 1 || performance.now() > giveUp) stop.abort();
    else requestAnimationFrame(go);
  }
  go();
  return () => stop.abort();
}
