import { showError } from '@/app/notices';
import { isNative } from '@/platform/native';
import { canListen, listen, type Listening } from '@/platform/speech';
import type { Review } from './review.svelte';
import { dictationTrouble, voiceLanguage } from './spoken';

/** The microphone beside the text field. */
export class Dictation {
  isAvailable = $state(false);
  #listening = $state.raw<Listening>();
  readonly isListening = $derived(!!this.#listening);
  #isOver = false;

  constructor(private readonly review: Review) {}

  /** Checks whether the device can listen. If `begins` is true, it starts to listen at once. */
  open = async (begins: boolean) => {
    this.isAvailable = await canListen();
    if (begins && this.isAvailable && !this.#isOver) void this.#hear();
  };

  close = () => {
    this.#isOver = true;
    this.#listening?.drop();
  };

  toggle = () => {
    if (this.#listening) this.#listening.finish();
    else void this.#hear();
  };

  async #hear(): Promise<void> {
    const { review } = this;
    const listening = (this.#listening = listen(voiceLanguage()));
    try {
      const words = (await listening.words).trim();
      if (this.#isOver || !words) return;
      review.text = [review.text.trim(), words].filter(Boolean).join(' ');
      // In a browser the person checks the text before it is parsed.
      if (isNative) void review.parse();
    } catch (error) {
      console.warn('[smart-log] voice failed:', (error as Error).message);
      if (!this.#isOver) showError(dictationTrouble(error));
    } finally {
      this.#listening = undefined;
    }
  }
}
