import { SvelteSet } from 'svelte/reactivity';
import { confirmDialog, showSuccess } from '@/app/notices';
import { removeDiaryItems } from '@/day';
import type { DateKey, DiaryItem } from '@/domain/records';
import { translate } from '@/i18n';
import type { Diary, Mode } from '../diary.svelte';
import { itemsText } from '../entry-text';
import Buttons from './SelectionButtons.svelte';
import Tick from './Tick.svelte';

/** Entries of one day that are to go together. */
export class Selection implements Mode {
  readonly Buttons = Buttons;
  readonly Tick = Tick;
  readonly #uuids: SvelteSet<string>;

  constructor(
    readonly diary: Diary,
    readonly date: DateKey,
    first: DiaryItem,
  ) {
    this.#uuids = new SvelteSet([first.uuid]);
  }

  /** Without those that were deleted elsewhere meanwhile. */
  readonly count = $derived.by(
    () => this.diary.day.entries.filter(({ item }) => this.has(item)).length,
  );
  readonly title = $derived(`${this.count} selected`);
  readonly has = ({ uuid }: DiaryItem) => this.#uuids.has(uuid);

  readonly end = () => {
    this.diary.mode = null;
  };
  /** Without any left it is over. */
  readonly ontap = ({ uuid }: DiaryItem) => {
    if (!this.#uuids.delete(uuid)) this.#uuids.add(uuid);
    if (!this.#uuids.size) this.end();
  };

  readonly remove = async () => {
    const { diary, date } = this;
    const items = itemsText(this.count);
    const agreed = await confirmDialog({
      title: `Delete ${items}?`,
      message: 'This will permanently remove the selected items from your diary.',
      confirmText: translate('common.delete'),
      dangerous: true,
    });
    if (!agreed) return;
    this.end();
    const isDone = await diary.attempt(async () => {
      await removeDiaryItems(this.#uuids, date);
      showSuccess(`${items} removed`);
    });
    if (!isDone) diary.mode ??= this;
  };
}
