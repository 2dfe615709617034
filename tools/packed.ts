import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, constants } from 'node:zlib';
import type { Plugin } from 'vite';

const pack = promisify(brotliCompress);
/** The page and its worker are different on each server, so they are packed when they are sent. */
const PACKED = /^(?!(.*\/)?index\.html$|worker\.js$).*\.(js|css|html|json|wasm|svg|webmanifest)$/;

/**
 * Writes each file a second time, packed as small as it gets: visitors then don't wait for the server to
 * pack it.
 */
export const packed = (): Plugin => ({
  name: 'zelvora:packed',
  apply: 'build',
  async writeBundle({ dir }, bundle) {
    const files = Object.keys(bundle).filter((name) => PACKED.test(name));
    await Promise.all(
      files.map(async (name) => {
        const content = await readFile(join(dir!, name));
        const params = { [constants.BROTLI_PARAM_SIZE_HINT]: content.length };
        await writeFile(join(dir!, `${name}.br`), await pack(content, { params }));
      }),
    );
  },
});
