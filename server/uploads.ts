import { randomBytes } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdir, open, readFile, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { Hono } from 'hono';
import { bodyLimit } from 'hono/body-limit';
import { oneByOne } from '@/domain/one-by-one';
import { HEAD_LENGTH, pictureKind, pictureType } from '@/domain/picture-kind';
import { isUpload, uploadName } from '@/domain/upload-name';
import type { Context, Env } from './context';
import { readAll, bodyOf, list, refuse, text } from './input';

const LARGEST = 15 * 1024 * 1024;
const inTurn = oneByOne();

/** Keeps a picture as a file and returns its address, or undefined if browsers can't show it. */
async function store(folder: string, bytes: Buffer, before?: unknown): Promise<string | undefined> {
  const kind = pictureKind(bytes.toString('latin1', 0, HEAD_LENGTH));
  if (!kind) return undefined;
  const name = nameFor(kind, before);
  // Two tabs may send the same photo at the same time.
  await inTurn(() => keep(join(folder, 'uploads'), name, bytes));
  return `/uploads/${name}`;
}

export const upload = ({ folder }: Context) =>
  new Hono<Env>().post(
    '/',
    bodyLimit({ maxSize: LARGEST, onError: () => refuse('server.picture_too_large', 413) }),
    async (c) => {
      const form = await c.req.formData().catch(() => refuse('server.form_with_file'));
      const file = form.get('file');
      if (!(file instanceof File)) return refuse('server.form_with_file');
      const bytes = Buffer.from(await file.arrayBuffer());
      const url = (await store(folder, bytes, form.get('name'))) ?? refuse('server.no_picture');
      return c.json({ url });
    },
  );

/** Columns in which browsers of earlier versions left pictures as text, up to a megabyte each. */
const PLACES = [
  ['foods', 'record'],
  ['meals', 'record'],
  ['diary', 'items'],
  ['settings', 'value'],
  ['accounts', 'avatar_url'],
] as const;

/**
 * Turns pictures in the text of records into files. Phones fetch such a record again, but it doesn't count
 * as edited.
 */
export async function takeOutPictures({ sql, folder }: Pick<Context, 'sql' | 'folder'>) {
  for (const [table, column] of PLACES) {
    const next = `SELECT ${column} AS text FROM ${table}
      WHERE instr(${column}, 'data:image/') LIMIT 1 OFFSET ?`;
    const move = `UPDATE ${table} SET ${column} = replace(${column}, ?1, ?2)
      ${table === 'accounts' ? '' : ', changed_at = ?3'} WHERE instr(${column}, ?1)`;
    let left = 0;
    while (true) {
      const row = sql.get<{ text: string }>(next, left);
      if (!row) break;
      const [picture = '', base64 = ''] = /data:image\/[^",]+,([^"]+)/.exec(row.text) ?? [];
      const url = await store(folder, Buffer.from(base64, 'base64'));
      if (!url) left += 1;
      else if (table === 'accounts') sql.run(move, picture, url);
      else sql.write(() => sql.run(move, picture, url, sql.tick()));
    }
  }
}

/**
 * Returns the name for a picture. One that comes after its record, or comes back after a server has
 * lost it, keeps its name, so that its address works. A browser may have made it smaller, and another
 * kind of picture with that.
 */
const nameFor = (kind: string, before: unknown): string =>
  typeof before === 'string' && isUpload(before)
    ? before
    : uploadName(kind, Date.now(), randomBytes(8).toString('hex'));

/** Returns which of some pictures are not here, by their names. */
export const missingUploads = ({ folder }: Context) =>
  new Hono<Env>().post('/missing', async (c) => {
    const { names } = readAll(await bodyOf(c), { names: list(text) });
    const isHere = (name: string) => isUpload(name) && existsSync(join(folder, 'uploads', name));
    return c.json({ missing: names.filter((name) => !isHere(name)) });
  });

/** Writes a picture. The file is complete and on the disk before anybody gets its address. */
async function keep(folder: string, name: string, bytes: Buffer): Promise<void> {
  if (existsSync(join(folder, name))) return;
  await mkdir(folder, { recursive: true });
  const part = join(folder, `${name}.part`);
  try {
    const file = await open(part, 'w', 0o600);
    await file
      .writeFile(bytes)
      .then(() => file.sync())
      .finally(() => file.close());
    await rename(part, join(folder, name));
  } catch (error) {
    // On a full disk it would take the last free bytes, and then no day could be saved.
    await rm(part, { force: true });
    throw error;
  }
}

/**
 * Sends pictures also without a session, because phones fetch them so. Nobody can guess their
 * names.
 */
export const uploads = ({ folder }: Context) =>
  new Hono().get('/:name', async (c) => {
    const name = c.req.param('name');
    const bytes =
      isUpload(name) && (await readFile(join(folder, 'uploads', name)).catch(() => null));
    if (!bytes) return c.notFound();
    const kind = pictureKind(bytes.toString('latin1', 0, HEAD_LENGTH)) ?? name;
    return c.body(new Uint8Array(bytes), 200, {
      'Content-Type': pictureType(kind),
      'Cache-Control': 'public, max-age=31536000, immutable',
      'Access-Control-Allow-Origin': '*',
    });
  });
