import { createContext, type Component } from 'svelte';
import { SvelteSet } from 'svelte/reactivity';
import { showError } from '@/app/notices';
import { explain } from '@/app/server/explain';
import type { DiaryItem } from '@/domain/records';
import type { Sending } from '@/components/ui/sending.svelte';
import type { Sentence } from '@/domain/text-key';
import type { DiarySheet } from './feature';
import type { Layout } from './layout.svelte';
import type { ShownDay } from './shown-day.svelte';

/** In a mode, such as choosing several entries, taps on entries do something else than usual. */
export interface Mode {
  /** Shown instead of the screen's title and buttons. */
  readonly title: Sentence;
  readonly Buttons: Component;
  /** Shown before every entry. */
  readonly Tick: Component<{ item: DiaryItem }>;
  /** Whether an entry is chosen. */
  has: (item: DiaryItem) => boolean;
  /** Called instead of opening the entry. */
  ontap: (item: DiaryItem) => void;
}

/** The sheets over the day. Its methods run what people do there, and report failures. */
export class Diary {
  /** The open sheet. There is never more than one. */
  overlay = $state.raw<DiarySheet | null>(null);
  mode = $state.raw<Mode | null>(null);
  /**
   * All sheets that are mounted: a closed one may still be fading out, or open again because it
   * couldn't be saved.
   */
  drawn = $state.raw<readonly DiarySheet[]>([]);
  readonly #saving = new WeakSet<DiarySheet>();
  readonly #changing = new SvelteSet<string>();

  constructor(
    readonly day: ShownDay,
    readonly layout: Layout,
  ) {}

  readonly open = (overlay: DiarySheet) => {
    const last = this.drawn.at(-1);
    const staying = this.drawn.filter((one) => one === last || this.#saving.has(one));
    this.drawn = [...staying, overlay];
    this.overlay = overlay;
  };

  readonly close = () => {
    this.overlay = null;
  };

  /** Returns whether the work succeeded. If not, the person is told why. */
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
   * Changes something that must not be changed a second time until the first answer has come, such as
   * a fast that is being started. Until then, another tap does nothing to it.
   */
  async once(thing: string, work: () => unknown) {
    if (this.#changing.has(thing)) return;
    this.#changing.add(thing);
    await this.attempt(work);
    this.#changing.delete(thing);
  }
  readonly isChanging = (thing: string) => this.#changing.has(thing);

  /**
   * Saves the content of the open sheet. The sheet closes at once, because the day shows the change
   * already. If it can't be saved, the sheet opens again with everything that was typed.
   */
  async save(work: () => unknown) {
    const sheet = this.overlay;
    if (!sheet) return;
    this.#saving.add(sheet);
    this.close();
    if (!(await this.attempt(work))) this.overlay ??= sheet;
    this.#saving.delete(sheet);
  }

  /**
   * Saves what the day doesn't show before. The sheet stays open until then, and `sending` tells it
   * to look busy. If the person has closed it and it can't be saved, it opens again.
   */
  async saveBusily(sending: Sending, work: () => unknown) {
    const sheet = this.overlay;
    if (!sheet || sending.busy) return;
    this.#saving.add(sheet);
    await sending.run(async () => {
      const isSaved = await this.attempt(work);
      if (!isSaved) this.overlay ??= sheet;
      else if (this.overlay === sheet) this.close();
    });
    this.#saving.delete(sheet);
  }
}

export const [getDiary, setDiary] = createContext<Diary>();
