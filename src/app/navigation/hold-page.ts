const isHeld = () => !!(history.state as { isHeld?: boolean } | null)?.isHeld;

/**
 * A browser's back button leaves the screen, however many steps it has. Until the returned function
 * is called, the button calls `back` instead, because an extra entry of the history covers that of
 * the screen. The function removes this entry, and the address may change only after that.
 */
export function holdPage(back: () => void): () => Promise<void> {
  const cover = () => isHeld() || history.pushState({ isHeld: true }, '');
  const onpopstate = () => {
    cover();
    back();
  };
  cover();
  addEventListener('popstate', onpopstate);
  let leaving: Promise<void> | undefined;
  return () =>
    (leaving ??= new Promise((resolve) => {
      removeEventListener('popstate', onpopstate);
      if (!isHeld()) return resolve();
      addEventListener('popstate', () => resolve(), { once: true });
      history.back();
    }));
}
