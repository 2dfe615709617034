import { fromStore } from 'svelte/store';
import { showError } from '@/app/notices';
import { explain } from '@/app/server/explain';
import { Sheets } from '@/components/ui/sheets.svelte';
import { localDateStr } from '@/domain/dates';
import { t, translate } from '@/i18n';
import { now } from '@/platform/clock';
import { vibrate } from '@/platform/haptics';
import { listen, type Listening } from '@/platform/speech';
import { playBeep } from './beep';
import type { Opening } from './SmartLogSheet.svelte';
import { holdTrouble, voiceLanguage } from './spoken';

/** Letting go further away from the face than this, in pixels, cancels the recording. */
const NEAR = 100;

/**
 * A recording during a long press on the face. It ends when the finger is lifted, or when listening fails.
 */
class Recording {
  #end: (isKept: boolean) => void = () => {};
  readonly isKept = new Promise<boolean>((resolve) => (this.#end = resolve));
  isOver = false;

  constructor(readonly listening: Listening) {}

  end(isKept: boolean): void {
    this.isOver = true;
    this.#end(isKept);
    if (isKept) this.listening.finish();
    else this.listening.drop();
  }
}

/** Logs food by voice, while the person holds the face. */
export class VoiceLog {
  #recording = $state.raw<Recording>();
  readonly isRecording = $derived(!!this.#recording);
  /** Whether the finger is so far away that letting go cancels the recording. */
  isLeaving = $state(false);
  /** What was heard, if a pause has ended the recording before the finger was lifted. */
  #heard = $state<string | null>(null);
  /**
   * The sentence that is being looked up. It is empty until the words are known, and null if there
   * is none.
   */
  #reading = $state<string | null>(null);
  readonly isReading = $derived(this.#reading !== null);
  /** Ends the look-up of the last sentence. */
  #lookUp?: AbortController;
  #isGone = false;
  readonly #say = fromStore(t);

  readonly sheets = new Sheets({ review: () => import('./SmartLogSheet.svelte') });

  readonly hint = $derived.by(() => {
    const say = this.#say.current;
    if (this.#reading !== null)
      return this.#reading && say('smart_log.parsing', { text: this.#reading });
    if (!this.isRecording) return '';
    if (this.isLeaving) return say('smart_log.voice.release_to_cancel');
    if (this.#heard === null) return say('smart_log.voice.release_to_log');
    return this.#heard
      ? say('smart_log.voice.heard', { text: this.#heard })
      : say('smart_log.voice.nothing');
  });

  /** Ends everything when the panel goes away, for instance at sign-out. */
  leave = () => {
    this.#isGone = true;
    this.#recording?.end(false);
    this.#lookUp?.abort();
  };

  /** Opens the sheet with an empty field, for people who can't hold the face. */
  write = (): void => this.#show('text');

  /**
   * Begins to listen, unless the device hasn't finished with the previous sentence. If that one is
   * still being looked up, it is dropped.
   */
  start = (): void => {
    if (this.#recording || this.#reading === '') return;
    this.#lookUp?.abort();
    this.#reading = null;
    void vibrate('medium');
    void playBeep(1000);
    this.isLeaving = false;
    this.#heard = null;
    this.#recording = new Recording(listen(voiceLanguage()));
    void this.#follow(this.#recording);
  };

  /** Called with the finger's distance from the face. */
  move = (distance: number): void => {
    const isLeaving = distance > NEAR;
    if (this.isRecording && isLeaving && !this.isLeaving) void vibrate('light');
    this.isLeaving = isLeaving;
  };

  end = (isCancelled: boolean): void => {
    const recording = this.#recording;
    if (!recording) return;
    const isKept = !isCancelled && !this.isLeaving;
    this.#recording = undefined;
    if (isKept) this.#reading = '';
    void vibrate('light');
    void playBeep(isKept ? 600 : 350);
    recording.end(isKept);
  };

  async #follow(recording: Recording): Promise<void> {
    try {
      const words = await recording.listening.words;
      if (!recording.isOver) this.#heard = words;
      if (!(await recording.isKept)) return;
      if (words.trim()) return void (await this.#log(words));
      showError(translate('smart_log.voice.nothing'));
    } catch (error) {
      if (this.#recording === recording) this.#recording = undefined;
      else if (!(await recording.isKept)) return;
      console.warn('[kivo-hold] voice failed:', (error as Error).message);
      showError(holdTrouble(error));
    }
    if (recording.isOver) this.#reading = null;
  }

  async #log(text: string): Promise<void> {
    if (this.#isGone) return;
    const { signal } = (this.#lookUp = new AbortController());
    this.#reading = text;
    try {
      const { understand } = await import('./understand');
      const understood = await understand(text, signal);
      if (signal.aborted) return;
      if (understood.matches.length) this.#show(understood);
      else showError(translate('smart_log.voice.no_food', { text }));
    } catch (error) {
      if (signal.aborted) return;
      console.error('[kivo-hold] parse failed:', error);
      const reason = explain(error) || translate('food_editor.toast.unknown_error');
      showError(translate('smart_log.voice.parse_failed', { error: reason }));
      // Shows the sentence in the sheet, so that it needn't be said again.
      this.#show({ text, meal: null, matches: [] });
    } finally {
      if (!signal.aborted) this.#reading = null;
    }
  }

  #show(opening: Opening['opening']): void {
    const date = localDateStr(now());
    this.sheets.open('review', { opening, date, defaultMealSlot: 0, onclose: this.sheets.close });
  }
}
