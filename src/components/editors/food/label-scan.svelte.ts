/*
 * Turns a photo of a nutrition label into values in the food form. The photo is scaled down and
 * sent to the model, and the parsed answer is laid over the form as it is by then. One scan runs
 * at a time, and once end was called a late answer neither changes the form nor shows a message.
 */
import { showError, showSuccess } from '@/app/notices';
import { explain } from '@/app/server/explain';
import { acquireWakeLock, askModel, type Picture } from '@/assistant';
import { applyLabel, LABEL_PROMPT, LABEL_SYSTEM, readLabel } from '@/domain/label-scan';
import { translate } from '@/i18n';
import { dataUrlOf } from '@/platform/data-url';
import { downscaleImage } from '@/platform/picture';
import type { TypedFood } from './typed-food.svelte';

/**
 * The longest side of the photo, in pixels. Small print is still readable, and every provider
 * accepts it.
 */
const LONGEST = 1600;

async function pictureIn(file: File): Promise<Picture | null> {
  const url = await downscaleImage(await dataUrlOf(file), LONGEST, 0.8);
  // Without a match all parts are undefined, which gives null below.
  const [, mimeType, base64] = /^data:([^;,]+);base64,(.+)$/.exec(url) ?? [];
  return mimeType && base64 ? { mimeType, base64 } : null;
}

/** Lets a language model read a nutrition label, and fills in the form. */
export class LabelScan {
  reading = $state(false);
  readonly #typed: TypedFood;
  #isGone = false;

  constructor(typed: TypedFood) {
    this.#typed = typed;
  }
  readonly end = () => void (this.#isGone = true);

  readonly read = async (file: File | undefined): Promise<void> => {
    if (!file || this.reading) return;
    this.reading = true;
    // The person can go on typing while the model reads, so applyLabel gets the form from before
    // the scan as well as the current one.
    const photographed = this.#typed.whole;
    const letSleep = await acquireWakeLock();
    try {
      const picture = await pictureIn(file);
      // Without a picture the model isn't asked, and the null ends in the same message as an
      // unreadable label.
      const messages = picture && [{ role: 'user' as const, text: LABEL_PROMPT, picture }];
      const label = messages && readLabel(await askModel({ system: LABEL_SYSTEM, messages }));
      if (this.#isGone) return;
      if (!label) return showError(translate('food_editor.toast.label_read_failed'));
      const before = this.#typed.whole;
      this.#typed.lay(applyLabel(before, label, photographed), before);
      showSuccess(translate('food_editor.toast.nutrition_extracted'));
    } catch (failure) {
      const error = explain(failure) || translate('food_editor.toast.unknown_error');
      if (!this.#isGone) showError(translate('food_editor.toast.scan_failed', { error }));
    } finally {
      this.reading = false;
      void letSleep();
    }
  };
}
