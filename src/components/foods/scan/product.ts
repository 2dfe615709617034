import { get } from 'svelte/store';
import { settings } from '@/app/settings';
import type { Found } from '@/components/food-search/tabs';
import { offlineState } from '@/data/offline';
import { lookupBarcode } from '@/data/sources/open-food-facts';
import { translate } from '@/i18n';
import type { Notice } from '../picking';

interface Product {
  food: Found;
  /** Why the food has nothing but its barcode. */
  notice?: Notice;
}

/** What the world knows of a barcode that isn't among the person's own foods. */
export async function productWith(barcode: string): Promise<Product> {
  const blank = (text: string, type: Notice['type'] = 'info'): Product => ({
    food: { name: '', barcode, nutrition: {} },
    notice: { text, type, duration: 4000 },
  });
  if (!get(offlineState).online) return blank(translate('foods.offline.barcode'));
  if (!settings.offEnabled.get())
    return blank('Not among your foods, and Open Food Facts is off in the settings.');
  try {
    const food = await lookupBarcode(barcode);
    return food
      ? { food }
      : blank('Not in Open Food Facts — enter the food and contribute it back if you want');
  } catch {
    return blank('Lookup failed — opening editor so you can enter manually', 'error');
  }
}
