import { createWriteStream } from 'node:fs';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { ReadableStream } from 'node:stream/web';
import type { Context as Request } from 'hono';
import { refuse } from '../input';

/** In bytes. The lines that come before the file in a form are never longer. */
const LONGEST_HEAD = 16_384;

/** Returns the one file of a form piece by piece, as it arrives. */
async function* fileIn(form: AsyncIterable<Uint8Array>, boundary: string): AsyncGenerator<Buffer> {
  const end = Buffer.from(`\r\n--${boundary}`);
  let held = Buffer.alloc(0);
  let hasBegun = false;
  let isOver = false;
  for await (const piece of form) {
    // The rest of the form has to be read, or the client would see a broken connection.
    if (isOver) continue;
    held = Buffer.concat([held, piece]);
    if (!hasBegun) {
      const head = held.indexOf('\r\n\r\n');
      if (head < 0 && held.length < LONGEST_HEAD) continue;
      if (head < 0 || !/name="backup"/.test(held.toString('latin1', 0, head)))
        refuse('server.form_with_backup');
      held = held.subarray(head + 4);
      hasBegun = true;
    }
    const last = held.indexOf(end);
    isOver = last >= 0;
    // The last bytes may be the beginning of the form's end.
    const sure = isOver ? last : Math.max(0, held.length - end.length);
    yield held.subarray(0, sure);
    held = held.subarray(sure);
  }
  if (!isOver) refuse('server.upload_broke_off');
}

/** Writes the file of a form to the disk. There is never more than a piece of it in memory. */
export async function receiveBackup(c: Request, path: string): Promise<void> {
  const boundary = /boundary="?([^";]+)/.exec(c.req.header('content-type') ?? '')?.[1];
  const { body } = c.req.raw;
  if (!boundary || !body) return refuse('server.form_with_backup');
  const form = Readable.fromWeb(body as ReadableStream<Uint8Array>);
  await pipeline(fileIn(form, boundary), createWriteStream(path, { mode: 0o600 }));
}
