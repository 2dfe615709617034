import { SvelteSet } from 'svelte/reactivity';
import { confirmDialog, showSuccess } from '@/app/notices';
import { removeDiaryItems } from '@/day';
import type { DateKey, DiaryItem } from '@/domain/records';
import type { Sentence } from '@/domain/text-key';
import { translate } from '@/i18n';
import type { Diary, Mode } from '../diary.svelte';
import Buttons from './SelectionButtons.svelte';
import Tick from './Tick.svelte';

/** The mode in which several entries of a day are chosen, to delete them together. */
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

  /** Entries that were deleted on another device meanwhile don't count. */
  readonly count = $derived.by(
    () => this.diary.day.entries.filter(({ item }) => this.has(item)).length,
  );
  readonly title = $derived<Sentence>({ key: 'foods.n_selected', values: { n: this.count } });
  readonly has = ({ uuid }: DiaryItem) => this.#uuids.has(uuid);

  readonly end = () => {
    this.diary.mode = null;
  };
  /** Adds an entry to the selection or takes it out. Without any entries the mode ends. */
  readonly ontap = ({ uuid }: DiaryItem) => {
    if (!this.#uuids.delete(uuid)) this.#uuids.add(uuid);
    if (!this.#uuids.size) this.end();
  };

  readonly remove = async () => {
    const { diary, date } = this;
    const { count } = this;
    const agreed = await confirmDialog({
      title: translate('foods.delete.several_title', { count }),
      message: translate('diary.select.warning'),
      confirmText: translate('common.delete'),
      dangerous: true,
    });
    if (!agreed) return;
    this.end();
    const isDone = await diary.attempt(async () => {
      await removeDiaryItems(this.#uuids, date);
      showSuccess(translate('diary.select.removed', { count }));
    });
    if (!isDone) diary.mode ??= this;
  };
}
