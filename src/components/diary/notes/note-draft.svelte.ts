import { untrack } from 'svelte';
import { on } from 'svelte/events';
import { showError } from '@/app/notices';
import { addToDiaryNote, saveDiaryNote } from '@/day';
import type { DateKey } from '@/domain/records';
import { translate } from '@/i18n';
import { getDay } from '../shown-day.svelte';

interface Typed {
  date: DateKey;
  text: string;
}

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
   * yet. This is what was added so far. It is null if the person changes a note that they see.
   */
  #added: string | null = null;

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
    if (this.#typed?.date !== date) this.#added = this.text ? null : '';
    this.#typed = { date, text };
  }

  readonly save = async () => {
    const typed = this.#typed;
    if (!typed || typed === this.#sent) return;
    this.#sent = typed;
    const { text, date } = typed;
    const added = this.#added;
    if (added !== null) this.#added = text;
    try {
      await (added === null ? saveDiaryNote(text, date) : addToDiaryNote(text, added, date));
      if (this.#typed === typed) this.#typed = null;
    } catch (error) {
      showError((error as Error).message || translate('diary.errors.note_save_failed'));
    }
    if (this.#sent === typed) this.#sent = null;
  };
}
