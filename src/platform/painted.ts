/** When the browser has drawn what is there by now. A hidden page is never drawn: it only waits a moment. */
export const painted = () =>
  new Promise<void>((resolve) => {
    requestAnimationFrame(() => setTimeout(resolve));
    setTimeout(resolve, 500);
  });
