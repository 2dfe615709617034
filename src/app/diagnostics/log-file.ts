/*
 * Gathers log lines in memory and appends them in batches to a file for the current day in UTC. A
 * line starts a timer, whose flush passes the batch to a queue that runs one write at a time.
 * Asking for the file flushes first, so it holds the lines logged until then.
 */
import { DAY, DAYS_A_WEEK } from '@/domain/lengths-of-time';
import { oneByOne } from '@/domain/one-by-one';
import { now } from '@/platform/clock';
import {
  appendText,
  deleteFile,
  fileExists,
  fileUri,
  listFolder,
  makeFolder,
} from '@/platform/files';
import { isNative } from '../runtime';
import { diagnosticsHeader, isVerboseLogging } from './lines';

/** A phone writes one log file a day while verbose logging is on. */
const FOLDER = 'logs';
const WEEK = DAYS_A_WEEK * DAY;

export interface FileOfLog {
  path: string;
  /** The address under which other apps can read the file. */
  uri: string;
}

let waiting: string[] = [];
let timer: ReturnType<typeof setTimeout> | undefined;
/** If two writes ran at once, both could create the day's file. */
const writes = oneByOne();

const todaysPath = () => `${FOLDER}/zelvora-${now().toISOString().slice(0, 10)}.log`;

export function keepLine(line: string): void {
  if (!isNative || !isVerboseLogging()) return;
  waiting.push(line);
  // Only the first waiting line starts the timer. Later ones join its batch and don't postpone it.
  timer ??= setTimeout(flush, 2000);
}

function flush(): Promise<void> {
  clearTimeout(timer);
  // While this is set, `keepLine` starts no new timer.
  timer = undefined;
  return writes(write).catch(() => {});
}

async function write(): Promise<void> {
  if (!waiting.length) return;
  const text = `${waiting.join('\n')}\n`;
  // Emptied before the first await, so lines that arrive during the write go into the next batch
  // and none is written twice.
  waiting = [];
  const path = todaysPath();
  // Only a new file gets the header.
  if (await fileExists(path)) return void (await appendText(path, text));
  await makeFolder(FOLDER).catch(() => {});
  await appendText(path, diagnosticsHeader() + text);
}

export async function getLogFileInfo(): Promise<FileOfLog | null> {
  if (!isNative) return null;
  await flush();
  const path = todaysPath();
  return fileUri(path).then(
    (uri) => ({ uri, path }),
    () => null,
  );
}

export async function deleteOldLogs(): Promise<void> {
  // A file counts by the time of its last change, not by the date in its name; one without a time
  // stays.
  const limit = now().getTime() - WEEK;
  const files = await listFolder(FOLDER).catch(() => []);
  for (const { name, mtime } of files)
    if (mtime && mtime < limit) await deleteFile(`${FOLDER}/${name}`).catch(() => {});
}

export function setVerboseLogging(on: boolean): void {
  if (on) localStorage.setItem('zv:verboseLogging', '1');
  else localStorage.removeItem('zv:verboseLogging');
  if (on && isNative) void deleteOldLogs();
}
