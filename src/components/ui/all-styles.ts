const isThere = (link: HTMLLinkElement) => link.media !== 'print';

/**
 * Loads the styles of all screens but the first, once. After a failure the next call tries again.
 */
export async function allStyles(): Promise<void> {
  const link = document.querySelector<HTMLLinkElement>('link[rel="stylesheet"][data-later]');
  if (!link || isThere(link)) return;
  if (!link.href) {
    link.href = link.dataset.later!;
    link.onload = () => (link.media = 'all');
    link.onerror = () => link.removeAttribute('href');
  }
  await new Promise((resolve, reject) => {
    link.addEventListener('load', resolve, { once: true });
    const fail = () => reject(new Error(`${link.dataset.later} is missing`));
    link.addEventListener('error', fail, { once: true });
  });
}
