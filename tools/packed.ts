import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, constants } from 'node:zlib';
import type { Plugin } from 'vite';

const compress = promisify(brotliCompress);
/** Packs a file as small as possible. This takes longer than any visitor should wait. */
export const pack = (content: Buffer) =>
  compress(content, { params: { [constants.BROTLI_PARAM_SIZE_HINT]: content.length } });

/** The page and its worker are different on each server, so they are packed when they are sent. */
const PACKED = /^(?!(.*\/)?index\.html$|worker\.js$).*\.(js|css|html|json|wasm|svg|webmanifest)$/;

/** Writes a packed copy of each file, so that visitors don't wait for the server to pack it. */
export const packed = (): Plugin => ({
  name: 'zelvora:packed',
  apply: 'build',
  async writeBundle({ dir }, bundle) {
    const files = Object.keys(bundle).filter((name) => PACKED.test(name));
    await Promise.all(
      files.map(async (name) => {
        await writeFile(join(dir!, `${name}.br`), await pack(await readFile(join(dir!, name))));
      }),
    );
  },
});
