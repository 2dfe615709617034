import { SvelteSet } from 'svelte/reactivity';
import type { RowId } from '@/domain/ids';
import { removeItems } from './catalogue';
import type { Finder } from './finder.svelte';
import { isOwn, type Found } from './tabs';

/** Records of the person's own that are to be deleted together. */
export class Selection {
  readonly ids = new SvelteSet<RowId>();
  isOn = $state(false);
  isDeleting = $state(false);

  constructor(readonly finder: Finder) {}

  readonly #all = $derived.by(() =>
    this.isOn ? this.finder.everything().flatMap((item) => (isOwn(item) ? item.id! : [])) : [],
  );
  readonly isWhole = $derived(this.#all.every((id) => this.ids.has(id)));

  start({ id }: Found) {
    this.isOn = true;
    this.ids.add(id!);
  }
  readonly end = () => {
    this.isOn = false;
    this.ids.clear();
  };
  /** Without any left it is over. */
  toggle({ id }: Found) {
    if (!this.ids.delete(id!)) this.ids.add(id!);
    if (!this.ids.size) this.end();
  }
  readonly takeAll = () => this.#all.forEach((id) => this.ids.add(id));
  readonly takeNone = () => this.ids.clear();

  readonly remove = async () => {
    this.isDeleting = true;
    if (await removeItems(this.finder, [...this.ids])) this.end();
    this.isDeleting = false;
  };
}
