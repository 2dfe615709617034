import { MediaQuery } from 'svelte/reactivity';
import { fromStore } from 'svelte/store';
import { settings } from '@/app/settings';
import { isPrinted } from '@/platform/paper';

/**
 * Whether the window has at least a width, in pixels. On paper there is never so much room, and
 * people who want a phone's layout never have it either.
 */
export class WideWindow {
  readonly #query: MediaQuery;
  readonly #printed = fromStore(isPrinted);
  readonly #forced = fromStore(settings.forceMobileLayout);

  constructor(width: number) {
    this.#query = new MediaQuery(`min-width: ${width}px`);
  }

  get current(): boolean {
    return this.#query.current && !this.#printed.current && !this.#forced.current;
  }
}
