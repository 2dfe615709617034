import {
  clearDraft,
  draftKey,
  loadDraft,
  loadDraftImg,
  makeDebouncedPersist,
  newItemKey,
  sweepDrafts,
} from '@/data/device/drafts';
import type { FoodForm } from '@/domain/food-form';
import type { RowId } from '@/domain/ids';
import type { Opening } from './opening';
import type { TypedFood } from './typed-food.svelte';

const place = (key: string) => ({ key, persist: makeDebouncedPersist(key) });

/** Keeps what is typed in the food editor until the food is saved. */
export class FoodDraftKeeper {
  /** Something of earlier lies over the food. */
  restored = $state(false);

  readonly #typed: TypedFood;
  readonly #asLoaded: FoodForm;
  #kept: ReturnType<typeof place>;
  /** What needs no keeping, or no more. */
  #last: string;
  #ended = false;

  constructor(typed: TypedFood, { id, food }: Opening) {
    this.#typed = typed;
    this.#asLoaded = typed.whole;
    this.#last = JSON.stringify(this.#asLoaded);
    sweepDrafts();
    this.#kept = place(id || food ? draftKey('food', id, food) : newItemKey('food'));
  }

  restore(): void {
    const { barcode } = this.#asLoaded;
    const { key } = this.#kept;
    let draft = loadDraft<FoodForm>(key);
    if (key.endsWith(':new') && barcode && draft?.barcode && draft.barcode !== barcode) {
      // That is another product, whose draft must not be written over.
      this.#kept = place(`${key}:${barcode}`);
      draft = loadDraft(this.#kept.key);
    }
    if (draft?.values) this.#show({ ...this.#asLoaded, ...draft }, true);
    void loadDraftImg(this.#kept.key).then((photo) => {
      const { form } = this.#typed;
      if (!photo || form.imgUrl) return;
      form.imgUrl = photo;
      this.restored = true;
    });
  }

  #show(form: FoodForm, restored: boolean): void {
    this.#typed.fill(form);
    this.#last = JSON.stringify(this.#typed.whole);
    this.restored = restored;
  }

  /** Runs as an effect. */
  readonly keep = (): void => {
    const typed = this.#typed.whole;
    const text = JSON.stringify(typed);
    if (text === this.#last || this.#ended) return;
    this.#last = text;
    this.#kept.persist(typed);
  };
  /** The page may be gone in a moment. */
  readonly keepNow = (): void => this.#kept.persist.flush();

  #forget(): void {
    this.#kept.persist.cancel();
    clearDraft(this.#kept.key);
  }
  /** The food is saved. */
  end(): void {
    this.#ended = true;
    this.#forget();
  }
  discard(): void {
    this.#forget();
    this.#show(this.#asLoaded, false);
  }
  /** The food exists now: what is typed from here on is a change of it. */
  moveTo(id: RowId): void {
    this.#forget();
    this.#kept = place(draftKey('food', id));
  }
}
