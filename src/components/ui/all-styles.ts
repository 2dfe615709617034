const isThere = (link: HTMLLinkElement) => link.media !== 'print';

/**
 * The styles of all screens but the first, which the built page asks for without waiting. When they don't
 * come, a screen without them is better than none.
 */
export async function allStyles(): Promise<void> {
  const link = document.querySelector<HTMLLinkElement>('link[rel="stylesheet"][onload]');
  if (!link || isThere(link)) return;
  await new Promise((resolve) => {
    link.addEventListener('load', resolve, { once: true });
    link.addEventListener('error', resolve, { once: true });
  });
}
