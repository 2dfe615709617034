import { fromBase64, toBase64 } from './base64';
import {
  appendBase64,
  deleteFile,
  fileSize,
  listFolder,
  readPart,
  renameFile,
  writeBase64,
  type BaseFolder,
} from './files';

/** The phone's shell can pass only some megabytes at once. */
const PIECE = 1024 * 1024;
const HALF = '.part';

/** Files that this page is writing. Other incomplete files were left behind when the app was killed. */
const writing = new Set<string>();
const nameOf = (path: string, place?: BaseFolder) => `${place} ${path}`;

/** Opens a file of any size, which can be read in parts. */
export async function openFile(path: string, place?: BaseFolder) {
  const size = await fileSize(path, place);
  return {
    size,
    async read(from: number, length: number) {
      const bytes = new Uint8Array(Math.max(0, Math.min(length, size - from)));
      for (let at = 0; at < bytes.length; at += PIECE) {
        const wanted = Math.min(PIECE, bytes.length - at);
        const part = fromBase64(await readPart(path, from + at, wanted, place));
        if (part.length !== wanted) throw new Error(`${path} could not be read to its end`);
        bytes.set(part, at);
      }
      return bytes;
    },
  };
}

/**
 * Writes a file of any size in parts. Until it is complete it has another name, so that nobody
 * takes it for the whole file, and an existing file stays until then.
 */
export function writeFile(path: string, place?: BaseFolder): WritableStream<Uint8Array> {
  const half = path + HALF;
  const held = new Uint8Array(PIECE);
  let length = 0;
  async function flush() {
    if (length) await appendBase64(half, toBase64(held.subarray(0, length)), place);
    length = 0;
  }
  async function giveUp() {
    writing.delete(nameOf(half, place));
    await deleteFile(half, place).catch(() => {});
  }
  const orGiveUp =
    <Values extends unknown[]>(work: (...values: Values) => Promise<void>) =>
    async (...values: Values) => {
      try {
        await work(...values);
      } catch (error) {
        await giveUp();
        throw error;
      }
    };
  return new WritableStream({
    start: orGiveUp(async () => {
      writing.add(nameOf(half, place));
      await writeBase64(half, '', place);
    }),
    write: orGiveUp(async (bytes: Uint8Array) => {
      for (let at = 0; at < bytes.length;) {
        const part = bytes.subarray(at, at + PIECE - length);
        held.set(part, length);
        length += part.length;
        at += part.length;
        if (length === PIECE) await flush();
      }
    }),
    close: orGiveUp(async () => {
      await flush();
      await deleteFile(path, place).catch(() => {});
      await renameFile(half, path, place);
      writing.delete(nameOf(half, place));
    }),
    abort: giveUp,
  });
}

/** Deletes incomplete files that were left in a folder when the app was killed. */
export async function removeHalfFiles(folder: string, place?: BaseFolder): Promise<void> {
  for (const { name } of await listFolder(folder, place)) {
    const path = `${folder}/${name}`;
    if (name.endsWith(HALF) && !writing.has(nameOf(path, place))) await deleteFile(path, place);
  }
}
