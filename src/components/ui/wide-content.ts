import { createSubscriber } from 'svelte/reactivity';

const follow = createSubscriber((update) => {
  const observer = new MutationObserver(update);
  observer.observe(document.documentElement, { attributeFilter: ['class'] });
  return () => observer.disconnect();
});

/** Whether a screen has room for a second column. */
export function isWideContent(): boolean {
  follow();
  return document.documentElement.classList.contains('wide-content');
}
