import { MediaQuery } from 'svelte/reactivity';
import { fromStore } from 'svelte/store';
import { isPrinted } from '@/platform/paper';

/** Whether the window has at least a width, in pixels. On paper there is never so much room. */
export class WideWindow {
  readonly #query: MediaQuery;
  readonly #printed = fromStore(isPrinted);

  constructor(width: number) {
    this.#query = new MediaQuery(`min-width: ${width}px`);
  }

  get current(): boolean {
    return this.#query.current && !this.#printed.current;
  }
}
