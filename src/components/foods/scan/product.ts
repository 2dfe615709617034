import { get } from 'svelte/store';
import { settings } from '@/app/settings';
import type { Found } from '@/components/food-search/tabs';
import { offlineState } from '@/data/offline';
import { lookupBarcode } from '@/data/sources/open-food-facts';
import { translate, type TextKey } from '@/i18n';
import type { FoodsToast } from '../picking';

interface Product {
  food: Found;
  /** Says why only the barcode of the food is known. */
  notice?: FoodsToast;
}

/** Looks up a barcode that none of the person's own foods has. */
export async function productWith(barcode: string): Promise<Product> {
  const blank = (text: TextKey, type: FoodsToast['type'] = 'info'): Product => ({
    food: { name: '', barcode, nutrition: {} },
    notice: { text: translate(text), type, duration: 4000 },
  });
  if (!get(offlineState).online) return blank('foods.offline.barcode');
  if (!settings.offEnabled.get()) return blank('foods.scan.off_disabled');
  try {
    const food = await lookupBarcode(barcode);
    return food ? { food } : blank('foods.scan.not_in_off');
  } catch {
    return blank('foods.scan.failed', 'error');
  }
}
