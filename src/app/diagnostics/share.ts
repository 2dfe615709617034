import { now } from '@/platform/clock';
import { deleteFile, fileUri, listFolder, readText, writeText } from '@/platform/files';
import type { FileOfLog } from './log-file';

/**
 * Other apps may read the copies in this folder. They can hold health data, so only the last one
 * stays.
 */
const FOLDER = 'shared-logs';

interface ShareTexts {
  /** How the copy's name begins. */
  name: string;
  title: string;
  text: string;
  dialogTitle: string;
}

/** Offers a log or a crash report to the phone's other apps. */
export async function shareDiagnosticsFile({ path }: FileOfLog, { name, ...said }: ShareTexts) {
  const text = await readText(path);
  for (const old of await listFolder(FOLDER, 'cache').catch(() => []))
    await deleteFile(`${FOLDER}/${old.name}`, 'cache').catch(() => {});
  const copy = `${FOLDER}/${name}-${now().getTime()}.txt`;
  await writeText(copy, text, 'cache');
  const { shareFile } = await import('@/platform/share');
  await shareFile(await fileUri(copy, 'cache'), said);
}
