import { createContext, type Component } from 'svelte';
import { showError } from '@/app/notices';
import { explain } from '@/app/server/explain';
import type { DiaryItem } from '@/domain/records';
import type { Sentence } from '@/domain/text-key';
import type { Overlay } from './feature';
import type { Layout } from './layout.svelte';
import type { ShownDay } from './shown-day.svelte';

/** As long as a mode is on, such as choosing several entries, taps on entries mean something else. */
export interface Mode {
  /** In place of the screen's title and buttons. */
  readonly title: Sentence;
  readonly Buttons: Component;
  /** Stands before every entry. */
  readonly Tick: Component<{ item: DiaryItem }>;
  /** Whether an entry is among the chosen. */
  has: (item: DiaryItem) => boolean;
  /** In place of opening the entry. */
  ontap: (item: DiaryItem) => void;
}

/** The sheets that lie over the day, and one way to run an action and to report its failure. */
export class Diary {
  /** One thing at a time. */
  overlay = $state.raw<Overlay | null>(null);
  mode = $state.raw<Mode | null>(null);
  /** A closed sheet may still be on its way out, or come back. */
  drawn = $state.raw<readonly Overlay[]>([]);
  readonly #saving = new WeakSet<Overlay>();
  #busy = false;

  constructor(
    readonly day: ShownDay,
    readonly layout: Layout,
  ) {}

  readonly open = (overlay: Overlay) => {
    const last = this.drawn.at(-1);
    const others = this.drawn.filter((one) => one === last || this.#saving.has(one));
    this.drawn = [...others, overlay];
    this.overlay = overlay;
  };

  readonly close = () => {
    this.overlay = null;
  };

  /** Returns whether the work succeeded. If not, the person has been told why. */
  async attempt(work: () => unknown): Promise<boolean> {
    try {
      await work();
      return true;
    } catch (error) {
      showError(explain(error));
      return false;
    }
  }

  /**
   * For actions without a question: a second quick tap must not hit the entry that took the first one's
   * place.
   */
  async once(work: () => unknown) {
    if (this.#busy) return;
    this.#busy = true;
    await this.attempt(work);
    this.#busy = false;
  }

  /**
   * Saves what the open sheet is for. It closes at once, for the day shows the change already. If it
   * can't be saved the sheet comes back, with all that was typed.
   */
  async save(work: () => unknown) {
    const sheet = this.overlay;
    if (!sheet) return;
    this.#saving.add(sheet);
    this.close();
    if (!(await this.attempt(work))) this.overlay ??= sheet;
    this.#saving.delete(sheet);
  }
}

export const [getDiary, setDiary] = createContext<Diary>();
