const isThere = (link: HTMLLinkElement) => link.media !== 'print';

/**
 * Loads the styles of all screens but the first, once. If they can't be loaded, the screen is shown
 * without them, and the next one tries again.
 */
export async function allStyles(): Promise<void> {
  const link = document.querySelector<HTMLLinkElement>('link[rel="stylesheet"][data-later]');
  if (!link || isThere(link)) return;
  if (!link.href) {
    link.href = link.dataset.later!;
    link.onload = () => (link.media = 'all');
    link.onerror = () => link.removeAttribute('href');
  }
  await new Promise((resolve) => {
    link.addEventListener('load', resolve, { once: true });
    link.addEventListener('error', resolve, { once: true });
  });
}
