import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { prepareZXingModule, writeBarcode, type WriterOptions } from 'zxing-wasm/writer';
import { test as base } from './own-scripts';

const wasm = createRequire(import.meta.url).resolve('zxing-wasm/writer/zxing_writer.wasm');
prepareZXingModule({ overrides: { wasmBinary: new Uint8Array(readFileSync(wasm)).buffer } });

const WIDTH = 640;
const HEIGHT = 480;
/** In pixels. The narrowest bar of a code has this width. */
const SCALE = 4;

/** Returns a film with a single picture: a barcode on white paper, or only the paper. */
async function filmOf(code: string, format: WriterOptions['format']): Promise<Buffer> {
  const picture = Buffer.alloc(WIDTH * HEIGHT, 235);
  if (code) {
    const { symbol } = await writeBarcode(code, { format });
    const [left, top] = [(WIDTH - symbol.width * SCALE) / 2, (HEIGHT - symbol.height * SCALE) / 2];
    for (let y = 0; y < symbol.height * SCALE; y++)
      for (let x = 0; x < symbol.width * SCALE; x++)
        if (!symbol.data[Math.floor(y / SCALE) * symbol.width + Math.floor(x / SCALE)])
          picture[Math.floor(top + y) * WIDTH + Math.floor(left + x)] = 16;
  }
  const noColour = Buffer.alloc((WIDTH * HEIGHT) / 2, 128);
  const frame = [Buffer.from('FRAME\n'), picture, noColour];
  const head = Buffer.from(`YUV4MPEG2 W${WIDTH} H${HEIGHT} F10:1 Ip A1:1 C420jpeg\n`);
  return Buffer.concat([head, ...frame, ...frame]);
}

/** A browser whose camera sees what a test shows it. Join it to others with `mergeTests`. */
export const test = base.extend<
  { show: (code: string, format?: WriterOptions['format']) => Promise<void> },
  { film: string }
>({
  film: [
    // eslint-disable-next-line no-empty-pattern
    async ({}, use) => {
      const folder = mkdtempSync(join(tmpdir(), 'zelvora-camera-'));
      await use(join(folder, 'film.y4m'));
      rmSync(folder, { recursive: true });
    },
    { scope: 'worker' },
  ],
  launchOptions: [
    async ({ launchOptions, film }, use) =>
      use({
        ...launchOptions,
        args: [
          ...(launchOptions.args ?? []),
          '--use-fake-ui-for-media-stream',
          '--use-fake-device-for-media-stream',
          `--use-file-for-fake-video-capture=${film}`,
        ],
      }),
    { scope: 'worker' },
  ],
  show: [
    async ({ film }, use) => {
      const show = async (code: string, format: WriterOptions['format'] = 'EAN13') =>
        // Writes into the same file, because a camera that is on goes on reading it.
        writeFileSync(film, await filmOf(code, format), { flag: existsSync(film) ? 'r+' : 'w' });
      await show('');
      await use(show);
    },
    { auto: true },
  ],
});
