import { createReadStream, createWriteStream, existsSync } from 'node:fs';
import { mkdir, open, readdir, rename } from 'node:fs/promises';
import { join } from 'node:path';
import { Readable, Writable } from 'node:stream';
import { readArchive, writeArchive, type Archive } from '@/domain/archive';
import { isUpload } from '@/domain/upload-name';
import { openDatabase, type Database } from '../database';
import { refuse } from '../input';
import { copyDatabase } from './copy';

const DATABASE = 'server.db';
const UPLOADS = 'uploads/';

const read = (path: string) => Readable.toWeb(createReadStream(path)) as ReadableStream<Uint8Array>;
const write = (path: string) =>
  Writable.toWeb(createWriteStream(path, { mode: 0o600 })) as WritableStream<Uint8Array>;

/** Waits until a file is on the disk, so that it survives a power failure. */
async function settle(path: string): Promise<void> {
  const file = await open(path, 'r+');
  await file.sync().finally(() => file.close());
}

/**
 * Packs all data of the server into one file and returns its path. `work` is a folder for temporary
 * files.
 */
export async function packBackup(folder: string, work: string): Promise<string> {
  const copy = join(work, DATABASE);
  await copyDatabase(join(folder, DATABASE), copy);
  const path = join(work, 'backup.zip');
  const archive = writeArchive(write(path));
  await archive.add(DATABASE, read(copy));
  const uploads = join(folder, UPLOADS);
  const pictures = existsSync(uploads) ? await readdir(uploads) : [];
  for (const picture of pictures.filter(isUpload))
    await archive.add(UPLOADS + picture, read(join(uploads, picture)));
  await archive.finish();
  await settle(path);
  return path;
}

async function openArchive(
  path: string,
): Promise<{ archive: Archive; close: () => Promise<void> }> {
  const file = await open(path);
  const { size } = await file.stat();
  const source = {
    size,
    async read(position: number, length: number) {
      const { buffer, bytesRead } = await file.read({ buffer: Buffer.alloc(length), position });
      return buffer.subarray(0, bytesRead);
    },
  };
  const close = () => file.close();
  try {
    return { archive: await readArchive(source), close };
  } catch {
    await close();
    return refuse('server.backup_incomplete');
  }
}

const schemaOf = (database: Database) =>
  JSON.stringify(
    database
      .prepare("SELECT name, sql FROM sqlite_master WHERE name NOT LIKE 'sqlite%' ORDER BY name")
      .all(),
  );

/**
 * Refuses a database that is damaged or isn't a server's. Opening it also updates it, if the backup
 * is older.
 */
function checkDatabase(work: string, own: Database): void {
  let database: Database;
  try {
    database = openDatabase(work);
  } catch (error) {
    const isNewer = (error as Error).message.includes('newer');
    return refuse(isNewer ? 'server.backup_newer' : 'server.backup_damaged');
  }
  try {
    const [answer] = database.prepare('PRAGMA integrity_check').all() as object[];
    if (Object.values(answer ?? {})[0] !== 'ok') refuse('server.backup_damaged');
    if (schemaOf(database) !== schemaOf(own)) refuse('server.no_backup');
  } finally {
    database.close();
  }
}

/**
 * Checks a backup and then unpacks it. Pictures go straight to the server's own, because a picture
 * never changes. The database goes to the folder `work`, and its path is returned.
 */
export async function unpackBackup(
  path: string,
  own: Database,
  folder: string,
  work: string,
): Promise<string> {
  const { archive, close } = await openArchive(path);
  try {
    if (!archive.members.has(DATABASE)) refuse('server.no_backup');
    await archive.check().catch(() => refuse('server.backup_damaged'));
    await archive.pour(DATABASE, write(join(work, DATABASE)));
    checkDatabase(work, own);
    await mkdir(join(folder, UPLOADS), { recursive: true });
    for (const member of archive.members.keys()) {
      const picture = member.slice(UPLOADS.length);
      const target = join(folder, UPLOADS, picture);
      if (!member.startsWith(UPLOADS) || !isUpload(picture) || existsSync(target)) continue;
      const part = join(work, picture);
      await archive.pour(member, write(part));
      await rename(part, target);
    }
  } finally {
    await close();
  }
  return join(work, DATABASE);
}
