import { randomBytes } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdir, open, readFile, rename } from 'node:fs/promises';
import { join } from 'node:path';
import { Hono } from 'hono';
import { bodyLimit } from 'hono/body-limit';
import { HEAD, pictureKind } from '@/domain/picture-kind';
import type { Context, Env } from './context';
import { all, bodyOf, list, refuse, text } from './input';

const LARGEST = 15 * 1024 * 1024;
const NAME = /^\d{13}-[0-9a-f]{16}\.(jpg|png|gif|webp|avif)$/;
export const isUpload = (name: string) => NAME.test(name);
const TYPES: Record<string, string> = { jpg: 'image/jpeg' };

export const upload = ({ folder }: Context) =>
  new Hono<Env>().post(
    '/',
    bodyLimit({ maxSize: LARGEST, onError: () => refuse('server.picture_too_large', 413) }),
    async (c) => {
      const form = await c.req.formData().catch(() => refuse('server.form_with_file'));
      const file = form.get('file');
      if (!(file instanceof File)) return refuse('server.form_with_file');
      const bytes = Buffer.from(await file.arrayBuffer());
      const kind = pictureKind(bytes.toString('latin1', 0, HEAD)) ?? refuse('server.no_picture');
      const name = nameFor(kind, form.get('name'));
      await keep(join(folder, 'uploads'), name, bytes);
      return c.json({ url: `/uploads/${name}` });
    },
  );

/** One that another server had, or this one before it lost it, goes on showing where it did. */
const nameFor = (kind: string, before: unknown): string =>
  typeof before === 'string' && isUpload(before) && before.endsWith(`.${kind}`)
    ? before
    : `${Date.now()}-${randomBytes(8).toString('hex')}.${kind}`;

/** Answers which of some pictures are not here, by their names. */
export const missingUploads = ({ folder }: Context) =>
  new Hono<Env>().post('/missing', async (c) => {
    const { names } = all(await bodyOf(c), { names: list(text) });
    const isHere = (name: string) => isUpload(name) && existsSync(join(folder, 'uploads', name));
    return c.json({ missing: names.filter((name) => !isHere(name)) });
  });

/** Whole and on the disk before its address is known to anybody. */
async function keep(folder: string, name: string, bytes: Buffer): Promise<void> {
  if (existsSync(join(folder, name))) return;
  await mkdir(folder, { recursive: true });
  const part = join(folder, `${name}.part`);
  const file = await open(part, 'w', 0o600);
  try {
    await file.writeFile(bytes);
    await file.sync();
  } finally {
    await file.close();
  }
  await rename(part, join(folder, name));
}

/** Pictures show without a session, as phones fetch them: only who was told their names finds them. */
export const uploads = ({ folder }: Context) =>
  new Hono().get('/:name', async (c) => {
    const name = c.req.param('name');
    const bytes =
      isUpload(name) && (await readFile(join(folder, 'uploads', name)).catch(() => null));
    if (!bytes) return c.notFound();
    const kind = name.slice(name.lastIndexOf('.') + 1);
    return c.body(new Uint8Array(bytes), 200, {
      'Content-Type': TYPES[kind] ?? `image/${kind}`,
      'Cache-Control': 'public, max-age=31536000, immutable',
      'X-Content-Type-Options': 'nosniff',
      'Access-Control-Allow-Origin': '*',
    });
  });
