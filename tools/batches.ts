import { createHash } from 'node:crypto';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { ManifestEntry } from 'workbox-build';
import { typeOf } from '../server/page.ts';
import { pack } from './packed.ts';

interface KeptFile extends ManifestEntry {
  size: number;
  batch?: string;
}

/**
 * In bytes, before packing. If the browser is closed, it goes on later with the batch that it was
 * at.
 */
const SIZE = 200_000;

const grouped = (files: KeptFile[]) =>
  files.reduce<KeptFile[][]>((batches, file) => {
    const last = batches.at(-1);
    const isFull = !last || last.reduce((sum, { size }) => sum + size, file.size) > SIZE;
    return isFull ? [...batches, [file]] : [...batches.slice(0, -1), [...last, file]];
  }, []);

/**
 * Puts the many small files that a browser keeps into a few batches, because on a slow line it waits longer
 * for each answer than for its bytes. A batch's first line is a list of its files: name, type, length. The
 * page, and what it names, stay out, because the browser has just fetched them; so do large files.
 */
export async function inBatches(folder: string, files: KeptFile[]): Promise<KeptFile[]> {
  const read = ({ url }: KeptFile) => readFile(join(folder, url));
  // The gallery of widgets is built without the page.
  const page = await readFile(join(folder, 'index.html'), 'utf8').catch(() => '');
  const isApart = ({ url, size }: KeptFile) =>
    url === 'index.html' || page.includes(url) || size > SIZE / 2;
  const batches = grouped(files.filter((file) => !isApart(file))).map(async (batch) => {
    const list = JSON.stringify(batch.map(({ url, size }) => [url, typeOf(url), size]));
    const content = Buffer.concat([
      Buffer.from(`${list}\n`),
      ...(await Promise.all(batch.map(read))),
    ]);
    const hash = createHash('sha256').update(content).digest('hex').slice(0, 8);
    const name = `assets/${hash}.batch`;
    // If a proxy doesn't pass the packed batch on, the files are fetched one by one.
    await writeFile(join(folder, `${name}.br`), await pack(content));
    return batch.map((file) => ({ ...file, batch: name }));
  });
  return [...files.filter(isApart), ...(await Promise.all(batches)).flat()];
}
