/*
 * Writes a report for each crash on a phone and stores its path as a marker, through which the
 * newest report is found again. Outside a phone nothing is written and no file is returned.
 */
import { deviceStorage } from '@/platform/browser-storage';
import { nowIso } from '@/platform/clock';
import { deleteFile, fileExists, fileUri, listFolder, writeText } from '@/platform/files';
import { withoutSecrets } from '@/platform/secrets';
import { isNative } from '../runtime';
import { diagnosticsHeader, recentLines } from './lines';
import type { FileOfLog } from './log-file';

/** For each crash a phone keeps a file with the error and the lines logged before it. */
const FOLDER = 'crashes';
const LAST = 'zv:lastCrashFile';
const KEPT = 5;

export interface Crash {
  kind: 'uncaught error' | 'unhandled rejection';
  message: string;
  /** The file, line and column of the error. */
  source?: string;
  stack?: string;
}

function report({ kind, message, source, stack }: Crash): string {
  // These lines lost their secrets when they were recorded; the message and the stack have not
  // yet.
  const lines = recentLines();
  return [
    diagnosticsHeader(),
    '--- CRASH ---',
    `Kind: ${kind}`,
    withoutSecrets(`Message: ${message}`),
    ...(source ? [`Source: ${source}`] : []),
    ...(stack ? ['Stack:', withoutSecrets(stack)] : []),
    '',
    `--- LAST ${lines.length} BUFFER LINES ---`,
    ...lines,
  ].join('\n');
}

export async function writeCrash(crash: Crash): Promise<void> {
  if (!isNative) return;
  // 09:05:03.007 becomes 09-05-03 in the name, so two crashes within one second share a path.
  const path = `${FOLDER}/crash-${nowIso().replace(/[:.]/g, '-').slice(0, 19)}.log`;
  try {
    await writeText(path, report(crash));
    // The marker is set only after the file is written, so it doesn't point to a report that
    // failed.
    deviceStorage.write(LAST, path);
    const files = (await listFolder(FOLDER)).filter(({ name }) => name.endsWith('.log'));
    // Newest first, and a file without a time counts as the oldest. The slice then leaves the
    // first five alone.
    files.sort((a, b) => (b.mtime ?? 0) - (a.mtime ?? 0));
    for (const { name } of files.slice(KEPT)) await deleteFile(`${FOLDER}/${name}`);
  } catch {
    // A crash report that fails can not be reported either.
  }
}

export const hasCrashFile = () => !!deviceStorage.read(LAST);
export const clearCrashMarker = () => deviceStorage.write(LAST, null);

export async function getCrashFileInfo(): Promise<FileOfLog | null> {
  const path = isNative && deviceStorage.read(LAST);
  if (!path) return null;
  // The file can be gone while its marker remains. Clearing the marker makes `hasCrashFile` false
  // as well.
  if (!(await fileExists(path))) {
    clearCrashMarker();
    return null;
  }
  return fileUri(path).then(
    (uri) => ({ uri, path }),
    () => null,
  );
}
