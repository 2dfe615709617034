const handlers: { close: () => void }[] = [];

/** While something lies on top of the screen, the back button closes it first. Answers how to leave the stack. */
export function registerBackHandler(close: () => void): () => void {
  const entry = { close };
  handlers.push(entry);
  return () => {
    const place = handlers.indexOf(entry);
    if (place >= 0) handlers.splice(place, 1);
  };
}

/** Closes what lies on top; false when nothing does. */
export function handleBackButton(): boolean {
  const top = handlers.at(-1);
  if (!top) return false;
  try {
    top.close();
  } catch (error) {
    console.warn('[app] back handler failed:', (error as Error).message);
  }
  return true;
}
