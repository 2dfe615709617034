import { showSuccess } from '@/app/notices';
import { ZvApi } from '@/data/api';
import type { ImportedFood } from '@/domain/food-import';
import { uuidFrom } from '@/domain/restore';
import { translate } from '@/i18n';
import { newUuid } from '@/platform/random';
import { job } from './job';

/**
 * Identifies the list until it has arrived, so that a second try after a lost answer adds nothing
 * twice.
 */
let list = newUuid();

function keyed(foods: readonly ImportedFood[]) {
  const seen = new Map<string, number>();
  return foods.map((food) => {
    const text = JSON.stringify(food);
    const count = (seen.get(text) ?? 0) + 1;
    seen.set(text, count);
    return { ...food, client_key: uuidFrom(`${list} ${count} ${text}`) };
  });
}

const done = (n: number, skipped: number) =>
  translate(`settings_import_export.toast.imported_foods${skipped ? '_skipped' : ''}`, {
    n,
    skipped,
  });

/** Adds a list of foods to the catalogue, all of them or none. */
export const foodsImport = job(
  'import_failed_prefix',
  async (check, foods: readonly ImportedFood[], skipped: number) => {
    if (!foods.length) return;
    await ZvApi.importData({ foodList: keyed(foods) });
    list = newUuid();
    check();
    showSuccess(done(foods.length, skipped));
  },
);
