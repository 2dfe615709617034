/*
 * Tries the browser's clipboard first and, if that is missing or refuses, copies from a temporary
 * element on the page. If both ways fail, it throws a translated message.
 */
import { translate } from '@/i18n';

/** Copies a text, also on plain http, where browsers hide their clipboard. */
export async function copyToClipboard(text: unknown): Promise<void> {
  const copied = String(text ?? '');
  if (isSecureContext && navigator.clipboard?.writeText)
    try {
      // Without `await`, a rejection would bypass the empty catch, and the second way wouldn't be
      // tried.
      return await navigator.clipboard.writeText(copied);
    } catch {}
  if (!copyFromPage(copied)) throw new Error(translate('errors.cannot_copy'));
}

function copyFromPage(text: string): boolean {
  const selection = getSelection();
  if (!document.body || !selection) return false;
  // Copying replaces the person's selection, so its ranges are kept here and put back afterwards.
  const before = Array.from({ length: selection.rangeCount }, (_, at) => selection.getRangeAt(at));
  const source = document.createElement('span');
  source.textContent = text;
  source.ariaHidden = 'true';
  source.style.cssText =
    'position:fixed;top:0;left:-9999px;opacity:0;pointer-events:none;white-space:pre;user-select:text;-webkit-user-select:text';
  document.body.append(source);
  try {
    selection.selectAllChildren(source);
    return document.execCommand('copy');
  } catch {
    return false;
  } finally {
    selection.removeAllRanges();
    for (const range of before) selection.addRange(range);
    source.remove();
  }
}
