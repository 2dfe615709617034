/*
 * Composes one transparent picture from screenshots of the start page, each with rounded corners
 * and a soft shadow. One studio takes the shots in turn, and each is scaled, cut and placed
 * according to its frame. The layers gather in a list and are merged at the end, after the studio
 * has closed.
 */
import sharp, { type OverlayOptions } from 'sharp';
import { openStudio, type Shot } from './studio';

/** `npm run picture` draws the diary on a desktop and on a phone, for the README. */
const FILE = 'docs/zelvora.webp';
const WIDTH = 1600;
const HEIGHT = 1040;

interface Frame extends Omit<Shot, 'route'> {
  left: number;
  top: number;
  /** The width of the frame on the picture. */
  shownWidth: number;
  radius: number;
}
const frames: Frame[] = [
  { theme: 'light', width: 1280, height: 860, left: 216, top: 24, shownWidth: 1360, radius: 16 },
  { theme: 'dark', width: 390, height: 844, left: 24, top: 176, shownWidth: 380, radius: 32 },
];

const box = (width: number, height: number, radius: number, more: string) =>
  `<rect width="${width}" height="${height}" rx="${radius}" ${more}/>`;

const studio = await openStudio();
const layers: OverlayOptions[] = [];
for (const { left, top, shownWidth, radius, ...shot } of frames) {
  // Keeps the shape of the screen: 1360 × 860 / 1280 = 913.75 gives 914 for the desktop.
  const height = Math.round((shownWidth * shot.height) / shot.width);
  // With `dest-in` the screen stays visible just where this rectangle is opaque, which rounds its
  // corners.
  const cut = `<svg width="${shownWidth}" height="${height}">${box(shownWidth, height, radius, '')}</svg>`;
  const screen = await sharp(await studio.shoot({ route: '/', scale: 2, ...shot }))
    .resize(shownWidth, height)
    .composite([{ input: Buffer.from(cut), blend: 'dest-in' }])
    .png()
    .toBuffer();
  const shadow = `<svg width="${WIDTH}" height="${HEIGHT}">
    <filter id="soft" x="-20%" y="-20%" width="140%" height="140%"><feGaussianBlur stdDeviation="14"/></filter>
    <g transform="translate(${left} ${top + 8})">${box(shownWidth, height, radius, 'filter="url(#soft)" opacity="0.35"')}</g>
  </svg>`;
  // Later layers cover earlier ones, so the order of `frames` counts: the phone reaches from 24 to
  // 404 and lies over the desktop, which begins at 216.
  layers.push({ input: Buffer.from(shadow) }, { input: screen, left, top });
}
await studio.close();

await sharp({
  create: { width: WIDTH, height: HEIGHT, channels: 4, background: { r: 0, g: 0, b: 0, alpha: 0 } },
})
  .composite(layers)
  .webp({ quality: 86 })
  .toFile(FILE);
console.log(FILE);
