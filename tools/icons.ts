import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import sharp from 'sharp';

/** `npm run icons` makes every picture of the app's mark from one drawing. */
const mark = readFileSync(new URL('mark.svg', import.meta.url), 'utf8');
const folder = new URL('../public/icons/', import.meta.url);

interface Icon {
  file: string;
  size: number;
  /** How much of the tile the mark fills. Phones cut the tile to a circle of four fifths. */
  share: number;
  /** The radius of the tile's corners, as a share of its size. */
  radius: number;
}
const icons: Icon[] = [
  { file: 'icon-192.png', size: 192, share: 0.84, radius: 0 },
  { file: 'icon-512.png', size: 512, share: 0.84, radius: 0 },
  { file: 'logo.png', size: 256, share: 1.05, radius: 0.24 },
];

for (const { file, size, share, radius } of icons) {
  const inset = 256 * (1 - share);
  const place = `x="${inset}" y="${inset}" width="${512 * share}" height="${512 * share}"`;
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 512 512">
    <rect width="512" height="512" rx="${512 * radius}" fill="#0a0b0f"/>
    ${mark.replace('<svg', `<svg ${place}`)}
  </svg>`;
  await sharp(Buffer.from(drawing), { density: (72 * size) / 512 })
    .resize(size)
    .png({ palette: true })
    .toFile(fileURLToPath(new URL(file, folder)));
}
