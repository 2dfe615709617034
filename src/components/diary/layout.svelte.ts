import { fromStore } from 'svelte/store';
import { settings } from '@/app/settings';
import { isWideContent } from '@/components/ui/wide-content';
import { WideWindow } from '@/components/ui/wide-window';
import { deviceStorage } from '@/platform/browser-storage';
import { fold } from '@/platform/fold';

const KEY = 'zv:diaryRailMode';

/** Decides which areas the diary has. The stylesheets decide where they are. */
export class Layout {
  readonly #wideWindow = new WideWindow(1280);
  readonly #fold = fromStore(fold);
  readonly #forced = fromStore(settings.forceMobileLayout);
  #mode = $state(deviceStorage.read(KEY) === 'hidden' ? 'hidden' : 'pinned');
  /** Whether hidden widgets are shown over the day for a moment. */
  peeks = $state(false);

  /** Whether there are two columns of meals, and the widgets show the day's values instead of the dock. */
  readonly wide = $derived(this.#wideWindow.current);
  readonly rail = $derived.by(() => {
    if (this.#forced.current) return 'none';
    if (this.wide) return this.#mode === 'pinned' ? 'beside' : 'tab';
    if (this.#fold.current?.posture === 'book') return 'below';
    return isWideContent() && this.#mode === 'pinned' ? 'beside' : 'none';
  });

  setMode(mode: 'pinned' | 'hidden') {
    this.#mode = mode;
    this.peeks = false;
    deviceStorage.write(KEY, mode);
  }
}
