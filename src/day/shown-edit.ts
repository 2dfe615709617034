import type { DateKey, DiaryDay } from '@/domain/records';
import { isNative } from '@/platform/native';
import { showDay, showEdit, type DayEdit, type WaitingEdit } from './state';

/**
 * What a person sees of an edit: it shows before its day is saved, and is undone if it fails.
 * Somebody who has signed in since sees nothing of it.
 */
export class ShownEdit {
  #waiting?: WaitingEdit;
  #before?: DiaryDay;
  #isOver = false;
  /** Resolves when the edit shows. */
  readonly begun: Promise<void>;

  /** The edit shows as soon as `isSafe` resolves. `isSignedIn` says whether its person still is. */
  constructor(
    date: DateKey,
    readonly edit: DayEdit,
    isSafe: Promise<unknown>,
    readonly isSignedIn: () => boolean,
  ) {
    this.begun = isSafe.then(() => {
      if (!this.#isOver && isSignedIn()) this.#waiting = showEdit(date, edit);
    });
  }

  /** Returns the day as it is after the edit. A phone shows it only once it is saved. */
  applyTo(day: DiaryDay): DiaryDay {
    this.#before = day;
    const after = this.edit(day);
    if (!isNative) showDay(day);
    return after;
  }

  /** Shows the day as it was saved. */
  finish(saved: DiaryDay): void {
    this.#end(saved);
  }

  /** Shows the day as it was read last, without the edit. */
  undo(): void {
    this.#end(this.#before);
  }

  #end(day: DiaryDay | undefined): void {
    this.#isOver = true;
    if (this.isSignedIn()) showDay(day, this.#waiting);
  }
}
