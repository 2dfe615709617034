import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import sharp from 'sharp';
import { prepareZXingModule, writeBarcode } from 'zxing-wasm/writer';

/** Returns a photo in one colour, as large as one from a camera. */
export const photo = (background: string, width = 4000, height = 3000): Promise<Buffer> =>
  sharp({ create: { width, height, channels: 3, background } })
    .jpeg()
    .toBuffer();

const wasm = fileURLToPath(import.meta.resolve('zxing-wasm/writer/zxing_writer.wasm'));

/** Returns a photo of a label. The models in tests read its values from a code on it. */
export const photoOfLabel = (values: object) => photoOfCode(JSON.stringify(values));

/**
 * Returns a photo of a QR code. The models in tests also do what its text says, such as
 * `propose_food {…}`.
 */
export async function photoOfCode(text: string): Promise<Buffer> {
  prepareZXingModule({ overrides: { wasmBinary: readFileSync(wasm).buffer as ArrayBuffer } });
  const { svg } = await writeBarcode(text, { format: 'QRCode' });
  const code = await sharp(Buffer.from(svg)).resize(1200, 1200, { kernel: 'nearest' }).toBuffer();
  return sharp(await photo('white', 2400, 1800))
    .composite([{ input: code, left: 600, top: 300 }])
    .jpeg()
    .toBuffer();
}
