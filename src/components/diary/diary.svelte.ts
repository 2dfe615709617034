import { createContext, type Component } from 'svelte';
import { showError } from '@/app/notices';
import type { DiaryItem } from '@/domain/records';
import type { Overlay } from './feature';
import type { Layout } from './layout.svelte';
import type { ShownDay } from './shown-day.svelte';

/** Has the diary for itself until it ends, as choosing several entries does. */
export interface Mode {
  /** In place of the screen's title and buttons. */
  readonly title: string;
  readonly Buttons: Component;
  /** Stands before every entry. */
  readonly Tick: Component<{ item: DiaryItem }>;
  /** Whether an entry is among the chosen. */
  has: (item: DiaryItem) => boolean;
  /** In place of opening the entry. */
  ontap: (item: DiaryItem) => void;
}

/** What lies over the day, and what becomes of a deed. */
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

  /** Answers whether it went well; else the person has been told why. */
  async attempt(work: () => unknown): Promise<boolean> {
    try {
      await work();
      return true;
    } catch (error) {
      showError((error as Error).message);
      return false;
    }
  }

  /** For what nobody is asked about: a second quick tap must not take the next one as well. */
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
