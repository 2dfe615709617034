/*
 * Makes the export jobs: one JSON file with all records and settings, and three CSV tables. Each
 * job reads its rows, checks that the account is still the same, and only then hands the text to
 * `deliverFile` in small parts. A success message follows once the file is delivered, while
 * failures are reported by `job`.
 */
import { APP_VERSION } from '@/app/diagnostics/version';
import { showSuccess } from '@/app/notices';
import { getWay } from '@/app/runtime';
import { getAllSettings, settings } from '@/app/settings';
import { readAllActivity, readAllDays, readAllRecords } from '@/data/api/all-records';
import { job } from '@/data/imports/job';
import { activityTable, diaryTable, fullNutritionTable, type Table } from '@/domain/csv-exports';
import { jsonParts } from '@/domain/json-parts';
import { translate } from '@/i18n';
import { nowIso } from '@/platform/clock';
import { deliverFile } from './file';

const SCOPE =
  'foods, meals, recipes, diary (with notes), activity, fasts, settings. Excluded by design: wellness metrics + Kivo-computed scores, workouts, AI chat history, food/meal sharing grants, federation API tokens, and OAuth wearable tokens. Use Local Full Backup (.zip) for those.';
const NOTE = 'For a comprehensive backup with embedded image files, use Local Full Backup (.zip).';

/**
 * A phone without a server and a new phone count as the same source.
 */
const sources = {
  web: 'web',
  'phone with server': 'native-server',
  'phone alone': 'native-local',
  'new phone': 'native-local',
} as const;

const FAILED = 'export_failed_prefix';

/** Exports all records and settings into one JSON file, without pictures. */
export const exportPortableJson = job(FAILED, async (check) => {
  const lists = await readAllRecords();
  const settings = getAllSettings();
  // The account can change during the reading above. Checking here, before anything is written,
  // keeps one person's records out of a file made under another account.
  check();
  const exportedAt = nowIso();
  const _manifest = {
    format: 'zelvora-portable-export',
    schema_version: 1,
    app_version: APP_VERSION,
    exported_at: exportedAt,
    source: sources[getWay()],
    includes_images: false,
    scope: SCOPE,
    note: NOTE,
    counts: {
      foods: lists.foodList.length,
      meals: lists.meals.length,
      recipes: lists.recipes.length,
      diary: lists.diary.length,
      activity: lists.activity.length,
      fasts: lists.fasts.length,
      settings: Object.keys(settings).length,
    },
  };
  // The lists become top-level keys of the file, such as `foodList`, beside the manifest.
  await deliverFile('backup', 'json', jsonParts({ _manifest, ...lists, settings, exportedAt }));
  showSuccess(translate('settings_import_export.toast.backup_exported'));
});

/**
 * Yields one line at a time, so that `deliverFile` can pause between lines of a long table.
 * Without rows, the file still gets its header.
 */
function* linesOf<Row>({ header, lines }: Table<Row>, rows: Row[]): Generator<string> {
  yield header;
  for (const row of rows) yield lines(row);
}

/**
 * `table` is a function because the full nutrition table depends on settings. They are read at
 * each export, not once when the module loads.
 */
const tableExport = <Row>(
  name: string,
  read: () => Promise<Row[]>,
  table: () => Table<Row>,
  done: 'csv_exported' | 'activity_csv_exported' = 'csv_exported',
) =>
  job(FAILED, async (check) => {
    const rows = await read();
    check();
    await deliverFile(name, 'csv', linesOf(table(), rows));
    showSuccess(translate(`settings_import_export.toast.${done}`));
  });

export const exportDiaryCsv = tableExport('diary', readAllDays, () => diaryTable);
export const exportFullNutritionCsv = tableExport('diary-full', readAllDays, () =>
  fullNutritionTable({
    mealNames: settings.mealNames.get(),
    custom: settings.customNutriments.get(),
  }),
);
export const exportActivityCsv = tableExport(
  'activity',
  readAllActivity,
  () => activityTable,
  'activity_csv_exported',
);
