/**
 * Resolves when the browser has drawn the page as it is now. A hidden page is never drawn, so then
 * it only waits a moment.
 */
export const painted = () =>
  new Promise<void>((resolve) => {
    requestAnimationFrame(() => setTimeout(resolve));
    setTimeout(resolve, 500);
  });
