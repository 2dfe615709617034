import { fromStore, get } from 'svelte/store';
import { showError, showInfo, showSuccess } from '@/app/notices';
import { services } from '@/app/runtime/services';
import { settings } from '@/app/settings';
import { offlineState } from '@/data/offline';
import {
  contributeToOff,
  fetchProductByCode,
  lookupBarcode,
  offNutritionInfo,
} from '@/data/sources/open-food-facts';
import { foodOf } from '@/domain/food-form';
import {
  applyOffRefresh,
  applyPreparedValues,
  isPartialOffInfo,
  type Refresh,
} from '@/domain/food-sources/off-refresh';
import type { FoundFood } from '@/domain/food-sources/found-food';
import { isProductCode } from '@/domain/product-code';
import type { FoodDraft } from '@/domain/records';
import { named, translate, type TextKey } from '@/i18n';
import { openBrowser } from '@/platform/browser';
import { isNative } from '@/platform/native';
import { noticeOf, type NutritionNotice } from './off-notice';
import type { TypedFood } from './typed-food.svelte';

/**
 * In milliseconds. The service allows few requests a minute, so it is asked only after a pause in
 * typing.
 */
const REST = 800;
/** In milliseconds. After this time a new product can usually be found there. */
const UNTIL_SEEN = 3000;

const say = (text: string, values?: Record<string, unknown>) =>
  translate(`food_editor.toast.${text}` as TextKey, values as never);
const fail = (text: string, error: unknown) =>
  showError(say(text, { error: (error as Error).message }));

/**
 * Looks up the barcode of the form in Open Food Facts, takes values from there and sends new products to it.
 */
export class OffLink {
  /** Whether Open Food Facts has the product. Null until that is known. */
  known = $state<boolean | null>(null);
  sharing = $state(false);
  shared = $state(false);
  /** Whether the shared product could be found there afterwards. */
  seen = $state<boolean | null>(null);
  refreshing = $state(false);
  refreshed = $state(false);
  notice = $state.raw<NutritionNotice | null>(null);

  readonly #isOn = fromStore(settings.offEnabled);
  /**
   * The barcode to ask about. Empty if Open Food Facts is switched off, or if it isn't the barcode
   * of a product.
   */
  readonly barcode = $derived.by(() => {
    const barcode = this.#typed.form.barcode.trim();
    return this.#isOn.current && isProductCode(barcode) ? barcode : '';
  });
  readonly #typed: TypedFood;
  readonly #food: () => Partial<FoodDraft>;
  /** The barcode for which the values above are true. */
  #about: string;
  #asked = '';
  #isGone = false;

  constructor(typed: TypedFood, food: () => Partial<FoodDraft>) {
    this.#typed = typed;
    this.#food = food;
    this.#about = this.barcode;
  }
  readonly end = () => void (this.#isGone = true);

  /** Whether an answer is still needed. The barcode may have changed while it was looked up. */
  #isStill = (barcode: string) => !this.#isGone && barcode === this.barcode;

  /** Runs as an effect, whenever the barcode changes. */
  readonly follow = () => {
    const { barcode } = this;
    if (barcode !== this.#about) {
      this.#about = barcode;
      this.known = this.seen = this.notice = null;
      this.shared = this.refreshed = false;
    }
    if (!barcode) return undefined;
    const timer = setTimeout(() => void this.#look(barcode), REST);
    return () => clearTimeout(timer);
  };
  async #look(barcode: string): Promise<void> {
    if (this.#asked === barcode) return;
    this.#asked = barcode;
    const product = await lookupBarcode(barcode).catch(() => null);
    if (this.#isStill(barcode)) this.known = !!product;
  }

  /** Takes over a scanned barcode. If the form is empty, it is filled in with the values of the product. */
  readonly scanned = (code: string): void => {
    const { form } = this.#typed;
    const isEmpty = ![form.name, form.brand, ...Object.values(form.values)].some((text) =>
      text.trim(),
    );
    form.barcode = code;
    if (isEmpty && this.barcode) void this.refresh();
    else showSuccess(say('barcode_set'));
  };

  /** Checks the values of a product that isn't in the catalogue yet. */
  async checkNutrition(): Promise<void> {
    const { barcode } = this;
    this.notice = noticeOf(barcode);
    if (!this.notice || !isPartialOffInfo(this.notice.info)) return;
    const product = await fetchProductByCode(barcode).catch(() => null);
    if (!this.#isStill(barcode)) return;
    this.notice = noticeOf(barcode);
    if (product && !this.notice) this.#merge(product);
  }

  #merge(product: FoundFood): Refresh {
    const before = this.#typed.whole;
    const { present = [], preparedOnly } = offNutritionInfo(product.barcode) ?? {};
    const refresh = applyOffRefresh(before, { ...product, present, preparedOnly });
    this.#typed.lay(refresh.form, before);
    return refresh;
  }

  readonly refresh = async (): Promise<void> => {
    const { barcode } = this;
    if (!barcode || this.refreshing) return;
    if (!navigator.onLine || (!isNative && !get(offlineState).online))
      return showInfo(say('off_offline'));
    this.refreshing = true;
    this.refreshed = false;
    this.#asked = barcode;
    try {
      const product = await lookupBarcode(barcode, { live: true });
      if (!this.#isStill(barcode)) return;
      this.known = !!product;
      if (product) this.#tell(this.#merge(product));
      else showError(say('off_not_found'));
    } catch (error) {
      if (this.#isStill(barcode)) fail('refresh_failed', error);
    } finally {
      this.refreshing = false;
    }
  };
  #tell({ reason, changed }: Refresh): void {
    if (reason === 'units_differ')
      return showInfo(
        say('off_units_differ', { unit: get(named)('units', this.#typed.form.unit) }),
      );
    const isDone = reason === 'updated' || reason === 'up_to_date';
    this.notice = isDone ? null : noticeOf(this.barcode);
    if (!isDone) return;
    showSuccess(changed ? say('off_updated', { count: changed }) : say('off_up_to_date'));
    this.refreshed = !!changed;
    setTimeout(() => (this.refreshed = false), 2500);
  }

  readonly usePrepared = (): void => {
    const before = this.#typed.whole;
    const note = translate('food_editor.off_prepared.note');
    const { form, changed } = applyPreparedValues(before, this.notice!.info, note);
    this.#typed.lay(form, before);
    this.notice = null;
    showSuccess(changed ? say('off_prepared_used', { count: changed }) : say('off_up_to_date'));
  };

  readonly page = $derived(`${services.openFoodFacts}/product/${encodeURIComponent(this.barcode)}`);
  readonly openPage = async (): Promise<void> => {
    const { page } = this;
    const inWindow = () => void window.open(page, '_blank', 'noopener');
    if (!isNative) return inWindow();
    await openBrowser(page).catch(inWindow);
  };

  /** Sends the food to Open Food Facts. If the product is there already, its page is opened instead. */
  readonly share = async (): Promise<void> => {
    if (this.known) return this.openPage();
    const { barcode } = this;
    this.sharing = true;
    this.shared = false;
    this.seen = null;
    try {
      if (await lookupBarcode(barcode)) {
        if (!this.#isStill(barcode)) return;
        this.known = true;
        return await this.openPage();
      }
      if (!this.#isStill(barcode)) return;
      await contributeToOff(foodOf(this.#typed.whole, this.#food()));
      if (!this.#isStill(barcode)) return;
      this.shared = this.known = true;
      setTimeout(() => void this.#seek(barcode), UNTIL_SEEN);
    } catch (error) {
      fail('off_upload_failed', error);
    } finally {
      this.sharing = false;
    }
  };
  async #seek(barcode: string): Promise<void> {
    const product = await lookupBarcode(barcode).catch(() => null);
    if (this.#isStill(barcode)) this.seen = !!product;
  }
}
