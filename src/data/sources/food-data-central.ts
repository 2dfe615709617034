/*
 * Searches FoodData Central by text or barcode and maps its foods to the app's own form. Both
 * searches go through one helper that adds the stored key. The test of a key sends its own request
 * instead, because it needs the status and the service's message.
 */
import { services } from '@/app/runtime/services';
import { settings } from '@/app/settings';
import type { FoundFood } from '@/domain/food-sources/found-food';
import { mapUsdaFood, sortUsdaByDataType, type UsdaFood } from '@/domain/food-sources/usda-food';
import { translate } from '@/i18n';
import { phoneRequest } from '@/platform/http';
import { isNative } from '@/platform/native';
import { askSearch, type FoundPage } from './ask';

interface SearchAnswer {
  totalHits?: number;
  totalPages?: number;
  foods?: UsdaFood[];
}

/**
 * The key is read for each request, so a changed setting counts from the next search on.
 */
const ask = (fields: Record<string, string>) =>
  askSearch<SearchAnswer>(
    `${services.foodDataCentral}/foods/search?${new URLSearchParams({
      ...fields,
      api_key: settings.usdaApiKey.get(),
    })}`,
  );

export async function searchUsda(
  text: string,
  page = 1,
  pageSize = 50,
): Promise<FoundPage<FoundFood>> {
  if (!settings.usdaApiKey.get()) throw new Error(translate('food_sources.needs_key'));
  // The order matters: the default of totalHits uses foods, which must be unpacked before it.
  const {
    foods = [],
    totalHits = foods.length,
    totalPages,
  } = await ask({ query: text, pageSize: String(pageSize), pageNumber: String(page) });
  // Foods without a name are dropped, so a page can have fewer items than the service sent.
  const items = sortUsdaByDataType(foods.map(mapUsdaFood).filter(({ name }) => name));
  // Without totalPages the number of pages is worked out: 120 hits at 50 a page make 3, so page 2
  // has more and page 3 hasn't.
  return {
    items,
    totalHits,
    page,
    hasMore: page < (totalPages ?? Math.ceil(totalHits / pageSize)),
  };
}

/**
 * "0012345" and "12345" both become "12345".
 */
const bare = (code: string) => code.replace(/^0+/, '');

/** Finds the branded food with a barcode. Some barcodes have zeros in front that others leave out. */
export async function lookupUsdaBarcode(barcode: string): Promise<FoundFood | null> {
  if (!barcode || !settings.usdaApiKey.get()) return null;
  const { foods } = await ask({ query: barcode, dataType: 'Branded', pageSize: '10' });
  // The search may also return other foods, so the codes are compared. Foods without a code are
  // skipped.
  const found = foods?.find(({ gtinUpc }) => gtinUpc && bare(gtinUpc) === bare(barcode));
  return found ? mapUsdaFood(found) : null;
}

/** Tests an API key. Returns a message for the person, or throws why the key doesn't work. */
export async function testUsda(key: string): Promise<string> {
  // The key comes from the caller and not from the settings, so it can be tested before it is
  // saved.
  const query = new URLSearchParams({ api_key: key, query: 'apple', pageSize: '1' });
  const url = `${services.foodDataCentral}/foods/search?${query}`;
  const { status, data } = await (isNative ? phoneRequest('GET', url) : fromPage(url)).catch(
    (cause: Error) => {
      throw new Error(translate('common.errors.cant_reach_server'), { cause });
    },
  );
  if (status >= 200 && status < 300) return translate('food_sources.verified.usda');
  throw new Error((data as UsdaRefusal | null)?.error?.message ?? `HTTP ${status}`);
}
interface UsdaRefusal {
  error?: { message?: string };
}
/**
 * Returns the same shape as the phone's request. A body that isn't JSON becomes null, so the
 * status still decides.
 */
async function fromPage(url: string) {
  const response = await fetch(url);
  return { status: response.status, data: await response.json().catch(() => null) };
}
