const isThere = (link: HTMLLinkElement) => link.media !== 'print';

/**
 * Loads the styles of all screens but the first, once. If they can't be loaded, screens are shown
 * without them.
 */
export async function allStyles(): Promise<void> {
  const link = document.querySelector<HTMLLinkElement>('link[rel="stylesheet"][onload]');
  if (!link || isThere(link)) return;
  if (!link.href) link.href = link.dataset.later!;
  await new Promise((resolve) => {
    link.addEventListener('load', resolve, { once: true });
    link.addEventListener('error', resolve, { once: true });
  });
}
