import { downloadBlob } from '@/app/notices';
import { now } from '@/platform/clock';
import { pause } from '@/platform/pause';

/** Nobody notices if the page is busy for this many milliseconds. */
const BRIEF = 12;

/** Joins the parts of a file, with pauses in which the screen can react. */
async function fileOf(parts: Iterable<string>, type: string): Promise<Blob> {
  const pieces: Blob[] = [];
  let texts: string[] = [];
  let since = performance.now();
  for (const part of parts) {
    texts.push(part);
    if (performance.now() - since < BRIEF) continue;
    // The content of a blob doesn't use the page's memory any more.
    pieces.push(new Blob(texts));
    texts = [];
    await pause(0);
    since = performance.now();
  }
  return new Blob([...pieces, ...texts], { type });
}

/**
 * Gives the file to the person under a name such as "zelvora-diary-2026-03-05.csv". The date is in
 * UTC.
 */
export async function deliverFile(name: string, ending: 'csv' | 'json', parts: Iterable<string>) {
  const type = { csv: 'text/csv', json: 'application/json' }[ending];
  const date = now().toISOString().slice(0, 10);
  await downloadBlob(await fileOf(parts, type), `zelvora-${name}-${date}.${ending}`);
}
