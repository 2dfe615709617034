/*
 * Lists the import sources with a file filter for each, and fetches a CSV template to hand it to
 * the person as a download.
 */
import { downloadBlob, showError } from '@/app/notices';
import { resolveAssetUrl } from '@/app/runtime';
import type { HistorySourceId } from '@/domain/nutrition-history';
import { translate } from '@/i18n';

/** The trackers whose history can be imported, the easiest first, and the types of their files. */
export const TRACKERS: readonly { id: HistorySourceId; accept: string }[] = [
  { id: 'spreadsheet', accept: '.csv,text/csv' },
  { id: 'cronometer', accept: '.csv,text/csv' },
  { id: 'loseit', accept: '.csv,text/csv' },
  { id: 'mfp', accept: '.csv,.zip,text/csv,application/zip' },
];

const TEMPLATE = 'nutrition-import-template.csv';

export async function downloadTemplate(): Promise<void> {
  try {
    const answer = await fetch(resolveAssetUrl(`/templates/${TEMPLATE}`));
    // A fetch resolves for a status such as 404, too. Without this check the body of the error
    // answer would be saved as the template.
    if (!answer.ok) throw new Error(`${TEMPLATE}: ${answer.status}`);
    await downloadBlob(await answer.blob(), TEMPLATE);
  } catch (error) {
    const values = { error: (error as Error).message };
    showError(translate('settings_import_export.toast.export_failed_prefix', values));
  }
}
