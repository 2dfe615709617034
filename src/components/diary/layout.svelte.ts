import { MediaQuery } from 'svelte/reactivity';
import { fromStore } from 'svelte/store';
import { settings } from '@/app/settings';
import { isWideContent } from '@/components/ui/wide-content';
import { fold } from '@/platform/fold';

const KEY = 'zv:diaryRailMode';

function readMode(): 'pinned' | 'hidden' {
  try {
    return localStorage.getItem(KEY) === 'hidden' ? 'hidden' : 'pinned';
  } catch {
    return 'pinned';
  }
}

/** Which regions the diary has; where they lie is for the stylesheet. */
export class Layout {
  readonly #wideWindow = new MediaQuery('min-width: 1280px');
  readonly #fold = fromStore(fold);
  readonly #forced = fromStore(settings.forceMobileLayout);
  #mode = $state(readMode());
  /** The widgets that are hidden lie over the day for a moment. */
  peeks = $state(false);

  /** Two columns of meals, and figures in the widgets instead of the dock. */
  readonly wide = $derived(this.#wideWindow.current && !this.#forced.current);
  readonly rail = $derived.by(() => {
    if (this.#forced.current) return 'none';
    if (this.wide) return this.#mode === 'pinned' ? 'beside' : 'tab';
    if (this.#fold.current?.posture === 'book') return 'below';
    return isWideContent() && this.#mode === 'pinned' ? 'beside' : 'none';
  });

  setMode(mode: 'pinned' | 'hidden') {
    this.#mode = mode;
    this.peeks = false;
    try {
      localStorage.setItem(KEY, mode);
    } catch {
      // It lasts as long as the screen.
    }
  }
}
