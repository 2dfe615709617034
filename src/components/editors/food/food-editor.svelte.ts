import { createContext } from 'svelte';
import { goBack, navigateTo } from '@/app/navigation';
import { showError, showInfo, showSuccess } from '@/app/notices';
import { accountGeneration } from '@/app/session';
import { ZvApi } from '@/data/api';
import { addDiaryItem, clearFoodEditorState, passToNextScreen } from '@/day';
import { readNumber } from '@/domain/arithmetic';
import { findSameBarcode, foodOf, formOf, isDensity } from '@/domain/food-form';
import type { ServerId } from '@/domain/ids';
import type { Food, FoodDraft } from '@/domain/records';
import { translate } from '@/i18n';
import { newUuid } from '@/platform/random';
import { DraftKeeper } from '../frame/draft.svelte';
import { RecordEditor } from '../frame/record-editor.svelte';
import { storePhoto } from '../photo/store';
import { createFood } from './create-food';
import { LabelScan } from './label-scan.svelte';
import { OffLink } from './off-link.svelte';
import { withoutBlanks } from './off-notice';
import type { FoodOpening } from './opening';
import { TypedFood } from './typed-food.svelte';

/** The state of the food editor. */
export class FoodEditor extends RecordEditor<FoodOpening> {
  /** The record that the form was made from. It has an id as soon as the food exists. */
  food = $state.raw<Partial<FoodDraft>>({});
  /** The owner, if the food belongs to somebody else. Then it can only be copied. */
  readonly sharedBy = $derived(this.food._shared_by);
  readonly typed: TypedFood;
  readonly draft: DraftKeeper<TypedFood['forDraft']>;
  readonly off: OffLink;
  readonly label: LabelScan;

  #ownFoods = $state.raw<Food[]>([]);
  #reading?: Promise<void>;
  readonly #createKey = newUuid();

  constructor(opening: FoodOpening, food: Partial<FoodDraft>) {
    super(opening);
    this.food = food;
    this.typed = new TypedFood(formOf(withoutBlanks(food)));
    this.draft = new DraftKeeper('food', this.typed, opening);
    this.off = new OffLink(this.typed, () => this.food);
    this.label = new LabelScan(this.typed);
    if (this.sharedBy) return;
    this.draft.restore();
    if (!food.id && food.barcode) void this.off.checkNutrition();
  }

  /** Called when the screen is left, which may happen while it saves. */
  readonly end = (): void => {
    this.isGone = true;
    this.off.end();
    this.label.end();
    this.draft.keepNow();
  };

  /** One of the person's own foods that has the barcode already. */
  readonly holder = $derived.by(() => {
    const { barcode } = this.typed.form;
    return findSameBarcode(this.#ownFoods, { barcode, id: this.food.id });
  });
  /**
   * Loads the person's foods as soon as there is a barcode to look for. If they can't be read,
   * there is no warning.
   */
  readonly lookForHolder = (): Promise<void> | undefined => {
    if (!this.typed.form.barcode.trim() || this.sharedBy) return undefined;
    return (this.#reading ??= ZvApi.getFoods().then(
      (foods) => void (this.#ownFoods = foods),
      () => {},
    ));
  };

  /**
   * Opens the food that has the barcode. It is for the same meal, and what was typed here is kept
   * as a draft.
   */
  async openHolder(): Promise<void> {
    const { log, steps } = this.opening;
    passToNextScreen({ foodPrefill: null, foodDiaryCtx: log, foodSteps: steps + 1 });
    await navigateTo(`/foods/edit/${this.holder!.id}`);
  }

  readonly save = async (): Promise<void> => {
    this.nameless = !this.typed.form.name.trim();
    if (this.nameless) return;
    if (Object.values(this.typed.form.values).some((amount) => readNumber(amount) < 0))
      return showError(translate('food_editor.errors.below_zero'));
    if (!isDensity(this.typed.form.density_g_ml))
      return showError(translate('food_editor.errors.density'));
    await this.work('food_editor.toast.save_failed', async () => {
      const { log, steps } = this.opening;
      const account = accountGeneration();
      const food = await this.#store();
      if (accountGeneration() !== account) return;
      if (log) {
        await addDiaryItem({ ...food, quantity: 1 }, log.meal, log.date, log.replaces);
        passToNextScreen({ lastMealAdded: log.meal, lastDateAdded: log.date });
        // If the person comes back to this editor to correct the food, it must not be logged a
        // second time.
        this.reopenWith({ log: null });
      }
      this.draft.end();
      const added = log?.replaces ? 'diary.toast.item_replaced' : 'food_editor.added_to_diary';
      showSuccess(translate(log ? added : 'food_editor.saved'));
      await this.#leave(log ? steps + 1 : steps);
    });
  };

  /** Saves the food. Returns it as it was typed, with its new id and picture. */
  async #store(): Promise<FoodDraft> {
    const { form } = this.typed;
    form.imgUrl = await storePhoto(form.imgUrl);
    const typed = foodOf(this.typed.whole, this.food);
    if (typed.id) return this.#take(typed, await ZvApi.updateFood(typed.id, typed));
    await this.lookForHolder();
    const { food, holder } = await createFood(typed, this.#createKey, this.holder);
    if (holder) {
      typed.barcode = this.typed.form.barcode = '';
      showInfo(translate('food_editor.toast.saved_without_barcode', { name: holder.name }));
    }
    const created = this.#take(typed, food);
    // The food exists now, so a second try must change it.
    this.draft.moveTo(food.id);
    this.reopenWith({ id: food.id });
    return created;
  }

  #take(typed: FoodDraft, { id, server_id, imgUrl }: Food): FoodDraft {
    this.typed.form.imgUrl = imgUrl ?? '';
    return (this.food = { ...typed, id, server_id, imgUrl });
  }

  /** Makes a copy of somebody else's food, which then belongs to the person. */
  readonly copy = () =>
    this.work('food_editor.toast.save_copy_failed', async () => {
      const { id, _shared_by, visibility: _, favorite: __, ...food } = this.food as FoodDraft;
      await (id ? ZvApi.copyFood(id as ServerId) : ZvApi.createFood(food));
      showSuccess(translate('food_editor.toast.saved_copy'));
      await this.#leave(this.opening.steps);
    });

  async #leave(steps: number): Promise<void> {
    if (this.isGone) return;
    clearFoodEditorState();
    await goBack(steps);
  }
}

export const [getFoodEditor, setFoodEditor] = createContext<FoodEditor>();
