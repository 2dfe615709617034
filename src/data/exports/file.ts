import { downloadBlob } from '@/app/notices';
import { now } from '@/platform/clock';

/** Milliseconds for which nobody notices that the page does something else. */
const BRIEF = 12;
const moment = () => new Promise((resolve) => setTimeout(resolve));

/** Puts a file together from its parts, with pauses in which the screen has its turn. */
async function fileOf(parts: Iterable<string>, type: string): Promise<Blob> {
  const pieces: Blob[] = [];
  let texts: string[] = [];
  let since = performance.now();
  for (const part of parts) {
    texts.push(part);
    if (performance.now() - since < BRIEF) continue;
    // What a blob holds is no longer in the page's memory.
    pieces.push(new Blob(texts));
    texts = [];
    await moment();
    since = performance.now();
  }
  return new Blob([...pieces, ...texts], { type });
}

/** Hands it out as "zelvora-diary-2026-03-05.csv", by the date in UTC. */
export async function deliver(name: string, ending: 'csv' | 'json', parts: Iterable<string>) {
  const type = { csv: 'text/csv', json: 'application/json' }[ending];
  const date = now().toISOString().slice(0, 10);
  await downloadBlob(await fileOf(parts, type), `zelvora-${name}-${date}.${ending}`);
}
