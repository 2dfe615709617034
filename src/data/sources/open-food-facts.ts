import { get } from 'svelte/store';
import { services } from '@/app/runtime/services';
import { envLocks, settings } from '@/app/settings';
import { contributionOf } from '@/domain/food-sources/off-contribution';
import { offNutrimentsFromInputSets } from '@/domain/food-sources/off-input-sets';
import {
  isOffProductFound,
  mapOffProduct,
  type OffNutritionInfo,
  type OffProduct,
} from '@/domain/food-sources/off-product';
import { offNutritionStatus } from '@/domain/food-sources/off-refresh';
import { rankSearchResults } from '@/domain/food-sources/off-ranking';
import type { FoundFood } from '@/domain/food-sources/found-food';
import type { FoodDraft } from '@/domain/records';
import { translate } from '@/i18n';
import { noLongerThan } from '@/platform/pause';
import { askSearch, askService, type FoundPage } from './ask';
import { sendToOff } from './off-account';
import { Recent } from './recent';

const infos = new Recent<string, OffNutritionInfo>(500);
const products = new Recent<string, FoundFood>(200);
/**
 * The key of a product that was read. It includes the settings for portions and language, because
 * the food depends on them.
 */
const asRead = (barcode: string) =>
  `${barcode} ${settings.offImportPortion.get()} ${getOffLanguage()}`;

/**
 * Returns what was last learnt about a product's nutrition values. This stays known even if the
 * food is copied.
 */
export const offNutritionInfo = (barcode: string | null | undefined) =>
  barcode ? infos.get(barcode) : undefined;

/** Whether a food's nutrition values can be used as they are. */
export const offStatus = (food: FoodDraft) =>
  offNutritionStatus(food, offNutritionInfo(food.barcode));

export function getOffLanguage(): string {
  const language = settings.offSearchLanguage.get();
  return typeof language === 'string' && language ? language.slice(0, 2).toLowerCase() : 'en';
}

function read(product: OffProduct | undefined, full = false): FoundFood | null {
  const perServing = settings.offImportPortion.get() === 'perServing';
  const mapped = mapOffProduct(product, { language: getOffLanguage(), perServing, full });
  if (!mapped) return null;
  const { food, info } = mapped;
  // A search result says less than the whole record, so it doesn't replace that.
  if (food.barcode && (full || !infos.get(food.barcode)?.full)) infos.set(food.barcode, info);
  return food;
}

const addressOf = (version: string, barcode: string, query: string) =>
  `${services.openFoodFacts}/api/${version}/product/${encodeURIComponent(barcode)}?${query}`;
interface ProductAnswer {
  product?: OffProduct;
}

/**
 * Reads a product. If its record has only values for the prepared food, the newest form of the
 * record may also have those of the food as sold.
 */
async function readWhole(product: OffProduct, barcode: string, live: boolean) {
  const plain = read(product, true);
  if (!plain || !offNutritionInfo(plain.barcode)?.preparedOnly) return plain;
  const answer = await askService<ProductAnswer>(addressOf('v3.5', barcode, 'fields=nutrition'), {
    live,
  }).catch(() => null);
  const stated = offNutrimentsFromInputSets(
    answer?.product?.nutrition as object | undefined,
    product.serving_quantity,
  );
  if (!stated) return plain;
  const nutriments = { ...(product.nutriments as object), ...stated.nutriments };
  const sold = read({ ...product, nutriments, nutrition_data_per: stated.per }, true);
  return offNutritionInfo(plain.barcode)?.present.includes('calories') ? sold : read(product, true);
}

/** Finds the product with a barcode. Returns null if nobody has entered it. */
export async function lookupBarcode(
  barcode: string,
  { live = false } = {},
): Promise<FoundFood | null> {
  const answer = await askService<ProductAnswer>(
    addressOf('v3', barcode, `lc=${getOffLanguage()}`),
    {
      live,
    },
  );
  return isOffProductFound(answer) ? readWhole(answer.product ?? {}, barcode, live) : null;
}

/** Returns the whole record of a search result. Each one is loaded only once. */
export async function fetchProductByCode(barcode: string): Promise<FoundFood | null> {
  if (!barcode) return null;
  const known = products.get(asRead(barcode));
  if (known) return known;
  const found = await lookupBarcode(barcode);
  if (found) products.set(asRead(barcode), found);
  return found;
}

const withWhole = <Hit extends FoundFood>(
  hit: Hit,
  whole: FoundFood | null = products.get(asRead(hit.barcode ?? '')) ?? null,
): Hit => (whole ? { ...hit, ...whole, imgUrl: whole.imgUrl || hit.imgUrl } : hit);

/** In milliseconds. Nobody waits longer for what a search result leaves out. */
const BRIEF = 5000;

/**
 * Completes a search result with its whole record. Returns it unchanged if the record doesn't come
 * in time.
 */
export async function completeOff<Hit extends FoundFood>(hit: Hit): Promise<Hit> {
  const loading = fetchProductByCode(hit.barcode ?? '').catch(() => null);
  const whole = await noLongerThan(BRIEF, loading, null);
  return withWhole(hit, whole);
}

const SIGNS = /[-+!(){}[\]^"~*?:\\/]|&&|\|\|/g;
const escaped = (text: string) => text.replace(SIGNS, (sign) => sign.replace(/./g, '\\$&'));

export function offSearchUrl(text: string, page: number, pageSize: number): string {
  const country = String(settings.offSearchCountry.get() || 'World').toLowerCase();
  const tag = `${country.startsWith('en:') ? '' : 'en:'}${country.trim().replace(/\s+/g, '-')}`;
  const query = new URLSearchParams({
    q: escaped(text) + (country === 'world' ? '' : ` +countries_tags:"${tag}"`),
    page_size: String(pageSize),
    page: String(page),
    langs: getOffLanguage(),
  });
  return `${services.openFoodFactsSearch}/search?${query}`;
}

interface SearchAnswer {
  hits?: OffProduct[];
  products?: OffProduct[];
  count?: number;
}

export async function searchOff(
  text: string,
  page = 1,
  pageSize = 50,
): Promise<FoundPage<FoundFood>> {
  const answer = await askSearch<SearchAnswer>(offSearchUrl(text, page, pageSize));
  const hits = answer.hits ?? answer.products ?? [];
  const entries = hits.flatMap((hit) => {
    const food = read(hit);
    return food ? [{ food: withWhole(food), score: hit._score }] : [];
  });
  const totalHits = typeof answer.count === 'number' ? answer.count : entries.length;
  return {
    items: rankSearchResults(entries, { fromMirror: !!answer.hits }),
    totalHits,
    page,
    hasMore: page * pageSize < totalHits,
  };
}

/** Adds a food to Open Food Facts for everybody, with its picture if there is one. */
export async function contributeToOff(food: FoodDraft, picture?: Blob | null): Promise<void> {
  if (!food.name || !food.barcode)
    throw new Error(translate('food_sources.needs_name_and_barcode'));
  if (get(envLocks).off_local_only) throw new Error(translate('food_sources.off_air_gap'));
  const language = (globalThis.navigator?.language || 'en').slice(0, 2);
  const fields = contributionOf(food, settings.offUploadCountry.get(), language);
  const answer = await sendToOff<{ status?: unknown; status_verbose?: string }>(
    'product_jqm2.pl',
    fields,
  );
  if (Number(answer.status) !== 1)
    throw new Error(answer.status_verbose || translate('errors.upload_failed'));
  if (!picture) return;
  const field = `front_${language}`;
  await sendToOff('product_image_upload.pl', {
    code: food.barcode,
    imagefield: field,
    [`imgupload_${field}`]: new File([picture], 'front.jpg', { type: picture.type }),
  }).catch((error: Error) =>
    console.warn('[OFF] image upload failed (data was still submitted):', error.message),
  );
}
