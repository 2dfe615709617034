/*
 * Takes a JSON export from file to server: the text is parsed and checked, its lists are made
 * storable, and rows and settings go out in one import. A second write then saves the settings,
 * with any categories that the foods add. `check` runs before each of the two writes.
 */
import { showSuccess } from '@/app/notices';
import { restorableSettings, settings } from '@/app/settings';
import { bulkSet } from '@/data/account';
import { ZvApi } from '@/data/api';
import { addCategory } from '@/domain/categories';
import { decodeText } from '@/domain/decode-text';
import type { Category } from '@/domain/records';
import { storableRecords } from '@/domain/restore';
import { fromJson } from '@/domain/wire';
import { translate } from '@/i18n';
import { job } from './job';

type Row = Record<string, unknown>;

const LISTS = ['foodList', 'meals', 'recipes', 'diary', 'activity', 'fasts'] as const;

/**
 * A file that holds just `null` is valid JSON and gives null; a syntax error becomes a translated
 * one with the original as its cause.
 */
function parse(text: string): Row | null {
  try {
    return JSON.parse(text);
  } catch (cause) {
    throw new Error(translate('server.backup_incomplete'), { cause });
  }
}

function readExport(text: string): Row {
  const parsed = parse(text);
  // One list is enough. A null result fails here too, which is why `parsed!` below holds.
  if (!LISTS.some((name) => Array.isArray(parsed?.[name])))
    throw new Error(translate('errors.not_a_backup'));
  const lists = LISTS.map((name) => [name, storableRecords(name, parsed![name])]);
  // The lists replace their raw versions, while other keys, such as `settings`, pass through.
  return { ...parsed, ...Object.fromEntries(lists) };
}

/** Returns the categories that are here, followed by those of the foods in the file. */
function withCategoriesOf(foods: Row[], categories: readonly Category[]): Category[] {
  let all = [...categories];
  for (const { categories: own, category } of foods)
    for (const name of own ? fromJson<unknown[]>(own, []) : [category])
      all = addCategory(all, String(name ?? ''), '') ?? all;
  return all;
}

/** Adds the records of a JSON export to those that are here, then reloads the page. */
export const portableImport = job('import_failed_prefix', async (check, file: File) => {
  const exported = readExport(decodeText(new Uint8Array(await file.arrayBuffer())));
  const own = restorableSettings((exported.settings ?? {}) as Row);
  check();
  await ZvApi.importData({ ...exported, settings: own });
  check();
  // Categories in the file's settings take precedence over those in use here.
  const before = (own.foodCategories ?? settings.foodCategories.get()) as Category[];
  const foodCategories = withCategoriesOf(exported.foodList as Row[], before);
  const isMore = foodCategories.length > before.length;
  await bulkSet({ ...own, ...(isMore && { foodCategories }) });
  showSuccess(translate('settings_import_export.toast.backup_restored_reload'));
  setTimeout(() => location.reload(), 1500);
});
