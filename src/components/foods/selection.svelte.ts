import { SvelteSet } from 'svelte/reactivity';
import type { Finder } from '@/components/food-search/finder.svelte';
import { isOwn, type Found } from '@/components/food-search/tabs';
import type { RowId } from '@/domain/ids';
import { askToDeleteAll, removeItems } from './own-records';

/** The records that are selected to be deleted together. */
export class Selection {
  readonly ids = new SvelteSet<RowId>();
  isDeleting = $state(false);

  constructor(readonly finder: Finder) {}

  /** Whether records are being selected. This ends when another list is shown. */
  isOn = $derived.by(() => {
    void this.finder.listed;
    return false;
  });

  readonly #all = $derived.by(() =>
    this.isOn ? this.finder.everything().flatMap((item) => (isOwn(item) ? item.id! : [])) : [],
  );
  readonly isWhole = $derived(this.#all.every((id) => this.ids.has(id)));

  start({ id }: Found) {
    this.ids.clear();
    this.ids.add(id!);
    this.isOn = true;
  }
  readonly end = () => {
    this.isOn = false;
  };
  /** Selects a record or takes it out again. Without any records the selection ends. */
  toggle({ id }: Found) {
    if (!this.ids.delete(id!)) this.ids.add(id!);
    if (!this.ids.size) this.end();
  }
  readonly takeAll = () => this.#all.forEach((id) => this.ids.add(id));
  readonly takeNone = () => this.ids.clear();

  readonly remove = async () => {
    const ids = [...this.ids];
    if (!(await askToDeleteAll(ids))) return;
    this.isDeleting = true;
    await removeItems(this.finder, ids);
    this.isDeleting = false;
    this.end();
  };
}
