import { say } from '@/app/notices';
import { translate } from '@/i18n';

const MOMENT = 1000;

/** Returns what is read of a button. Icons are words, too. */
function textOf(button: HTMLElement): string {
  const copy = button.cloneNode(true) as HTMLElement;
  for (const icon of copy.querySelectorAll('[aria-hidden="true"]')) icon.remove();
  return copy.textContent.trim();
}

/**
 * Says what a pressed button shows while its work takes longer than a moment, such as "Signing in…".
 * It is disabled by then, so it loses the focus and isn't read.
 */
export function speakBusyButtons(): void {
  function onclick({ target }: MouseEvent) {
    const button = (target as Element).closest('button');
    if (!button) return;
    const before = textOf(button);
    setTimeout(() => {
      if (!button.isConnected || !button.disabled) return;
      const text = textOf(button);
      const hasChanged = text !== before;
      if (hasChanged && /\p{L}/u.test(text)) say(text);
      // Some buttons show only "…" or a wheel.
      else if (hasChanged || button.matches('[aria-busy="true"]')) say(translate('common.wait'));
    }, MOMENT);
  }
  addEventListener('click', onclick, { capture: true });
}
