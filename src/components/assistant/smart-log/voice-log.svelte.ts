import { showError } from '@/app/notices';
import { explain } from '@/app/server/explain';
import { Sheets } from '@/components/ui/sheets.svelte';
import { localDateStr } from '@/domain/dates';
import { now } from '@/platform/clock';
import { pulse } from '@/platform/haptics';
import { listen, type Listening } from '@/platform/speech';
import { playBeep } from './beep';
import { holdTrouble, voiceLanguage } from './spoken';
import type { Understood } from './understand';

/** A finger that is further away than this wants nothing logged. */
const NEAR = 100;
const NOTHING = "Didn't catch that — try again";

/** One long press on the face: it ends with the finger, or before that where nobody can listen. */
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

/** Food that is logged by holding the face and saying it. */
export class VoiceLog {
  #recording = $state.raw<Recording>();
  readonly isRecording = $derived(!!this.#recording);
  /** Letting go would drop it. */
  isLeaving = $state(false);
  /** A pause has ended the listening, and the finger is still there. */
  #heard = $state<string | null>(null);
  /** What is being looked up. */
  #reading = $state<string | null>(null);
  readonly isReading = $derived(this.#reading !== null);
  #isGone = false;

  readonly sheets = new Sheets({ review: () => import('./SmartLogSheet.svelte') });

  readonly hint = $derived.by(() => {
    if (this.#reading !== null) return this.#reading && `Parsing "${this.#reading}"…`;
    if (!this.isRecording) return '';
    if (this.isLeaving) return '✕ Release to cancel';
    if (this.#heard === null) return '● Listening… release to log';
    return this.#heard ? `"${this.#heard}" — release to log` : NOTHING;
  });

  /** Whoever was here has gone. */
  leave = () => {
    this.#isGone = true;
    this.#recording?.end(false);
  };

  /** Begins to listen. One sentence is looked up before the next is heard. */
  start = (): void => {
    if (this.#recording || this.#reading !== null) return;
    void pulse('medium');
    void playBeep(1000);
    this.isLeaving = false;
    this.#heard = null;
    this.#recording = new Recording(listen(voiceLanguage()));
    void this.#follow(this.#recording);
  };

  /** How far the finger is from the face. */
  move = (distance: number): void => {
    const isLeaving = distance > NEAR;
    if (this.isRecording && isLeaving && !this.isLeaving) void pulse('light');
    this.isLeaving = isLeaving;
  };

  end = (isCancelled: boolean): void => {
    const recording = this.#recording;
    if (!recording) return;
    const isKept = !isCancelled && !this.isLeaving;
    this.#recording = undefined;
    if (isKept) this.#reading = '';
    void pulse('light');
    void playBeep(isKept ? 600 : 350);
    recording.end(isKept);
  };

  async #follow(recording: Recording): Promise<void> {
    try {
      const words = await recording.listening.words;
      if (!recording.isOver) this.#heard = words;
      if (!(await recording.isKept)) return;
      if (words.trim()) await this.#log(words);
      else showError(NOTHING);
    } catch (error) {
      if (this.#recording === recording) this.#recording = undefined;
      else if (!(await recording.isKept)) return;
      console.warn('[kivo-hold] voice failed:', (error as Error).message);
      showError(holdTrouble(error));
    }
    if (recording.isOver) this.#reading = null;
  }

  async #log(text: string): Promise<void> {
    this.#reading = text;
    try {
      const { understand } = await import('./understand');
      const understood = await understand(text);
      if (this.#isGone) return;
      if (understood.matches.length) this.#show(understood);
      else showError(`Couldn't find any food in "${text}"`);
    } catch (error) {
      console.error('[kivo-hold] parse failed:', error);
      if (this.#isGone) return;
      showError(`Smart Log parse failed: ${explain(error) || 'unknown error'}`);
      // Nobody has to say it again.
      this.#show({ text, meal: null, matches: [] });
    }
  }

  #show(opening: Understood): void {
    const date = localDateStr(now());
    this.sheets.open('review', { opening, date, defaultMealSlot: 0, onclose: this.sheets.close });
  }
}
