import { untrack } from 'svelte';
import { on } from 'svelte/events';
import { showError } from '@/app/notices';
import { clearDraft, draftKey, draftKeys, loadDraft, saveDraft } from '@/data/device/drafts';
import { addToDiaryNote, saveDiaryNote } from '@/day';
import type { DateKey } from '@/domain/records';
import { translate } from '@/i18n';
import { serverNowIso } from '@/platform/server-clock';
import { getDay } from '../shown-day.svelte';

interface Typed {
  date: DateKey;
  text: string;
}

/** A note whose page may have been closed before it was saved. */
interface Kept extends Typed {
  /** The words that it replaces. */
  earlier: string;
  made: string;
}

const readKept = (key: string) => loadDraft<Kept>(key, { maxAgeMs: Infinity });

/** Deletes words that are saved now, unless later ones have taken their place. */
function forget(key: string, { made }: Kept): void {
  if (readKept(key)?.made === made) clearDraft(key);
}

async function saveKept(key: string): Promise<void> {
  const kept = readKept(key);
  if (!kept) return;
  try {
    await addToDiaryNote(kept.text, kept.earlier, kept.date, kept.made);
    forget(key, kept);
  } catch (error) {
    console.warn('[diary] a note is still kept:', (error as Error).message);
  }
}
/**
 * Saves the notes that were kept. If one has been saved after all, nothing changes. They don't wait
 * for each other, because somebody else may have signed in by then.
 */
export const saveKeptNotes = () => draftKeys('note').forEach((key) => void saveKept(key));

/**
 * A day's note while it is typed. It is saved for its own date when the person leaves the day, the
 * screen or the page. A newer note from another device is shown only if this one wasn't changed.
 */
export class NoteDraft {
  readonly #day = getDay();
  #typed = $state.raw<Typed | null>(null);
  /** The text that is being saved. It isn't saved twice, and what is typed meanwhile is saved after it. */
  #sent = $state.raw<Typed | null>(null);
  readonly isSaving = $derived(!!this.#sent);
  /**
   * What is begun in an empty field is added to the stored note, because the day may not have arrived
   * yet. Otherwise the person changes a note that they see.
   */
  #isAdded = false;
  /** The words that the typed ones replace: the note as it was, or what was sent since. */
  #earlier = '';
  /** Where the words are kept. It names their writer, whose session may end before they are saved. */
  #key = '';

  constructor() {
    $effect(() => {
      if (this.#typed && this.#typed.date !== this.#day.date) void untrack(this.save);
    });
    $effect(() => on(window, 'pagehide', () => void this.save()));
    $effect(() => on(document, 'visibilitychange', () => document.hidden && void this.save()));
    $effect(() => () => void this.save());
  }

  get text(): string {
    const typed = this.#typed;
    return typed?.date === this.#day.date ? typed.text : (this.#day.stored?.notes ?? '');
  }
  set text(text: string) {
    const { date } = this.#day;
    if (this.#typed?.date !== date) {
      this.#earlier = this.text;
      this.#isAdded = !this.text;
      this.#key = draftKey('note', date);
    }
    this.#typed = { date, text };
  }

  readonly save = async () => {
    const typed = this.#typed;
    if (!typed || typed === this.#sent) return;
    this.#sent = typed;
    const { text, date } = typed;
    const [key, earlier] = [this.#key, this.#earlier];
    this.#earlier = text;
    const kept: Kept = { ...typed, earlier, made: serverNowIso() };
    // A page that is being closed has no time for more than this.
    saveDraft(key, kept);
    try {
      await (this.#isAdded ? addToDiaryNote(text, earlier, date) : saveDiaryNote(text, date));
      forget(key, kept);
      if (this.#typed === typed) this.#typed = null;
    } catch (error) {
      showError((error as Error).message || translate('diary.errors.note_save_failed'));
    }
    if (this.#sent === typed) this.#sent = null;
  };
}
