import { untrack } from 'svelte';
import { on } from 'svelte/events';
import { showError } from '@/app/notices';
import { saveDiaryNote } from '@/day';
import type { DateKey } from '@/domain/records';
import { translate } from '@/i18n';
import { getDay } from '../shown-day.svelte';

interface Typed {
  date: DateKey;
  text: string;
}

/**
 * A day's note while it is typed. It belongs to its date: whoever leaves the field, the day, the screen
 * or the page finds it there again, and what comes from elsewhere only replaces what nobody touched.
 */
export class NoteDraft {
  readonly #day = getDay();
  #typed = $state.raw<Typed | null>(null);
  /** On its way. What is typed meanwhile goes after it, and nothing goes twice. */
  #sent = $state.raw<Typed | null>(null);
  readonly isSaving = $derived(!!this.#sent);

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
    this.#typed = { date: this.#day.date, text };
  }

  readonly save = async () => {
    const typed = this.#typed;
    if (!typed || typed === this.#sent) return;
    this.#sent = typed;
    try {
      await saveDiaryNote(typed.text, typed.date);
      if (this.#typed === typed) this.#typed = null;
    } catch (error) {
      showError((error as Error).message || translate('diary.errors.note_save_failed'));
    }
    if (this.#sent === typed) this.#sent = null;
  };
}
