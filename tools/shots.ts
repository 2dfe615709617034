/*
 * Photographs screens of the app in each size and theme, and puts those of one route on one sheet.
 * The command line gives the routes, settings and clicks, and a single studio serves them all.
 * Routes follow one another, while the six pictures of a sheet are taken at once. Each sheet's
 * path is printed when it is written.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { parseArgs } from 'node:util';
import sharp from 'sharp';
import { openStudio, type Theme } from './studio';

const HELP = `npm run shots -- [/route …]: a screen at three widths and in both themes on one sheet.

  --url http://localhost:4280   of an app that runs; else one is built and started, or served from DIST_DIR
  --set navStyle=bottom         a setting; may be repeated
  --click "Filter"              taps what has this name before the picture; may be repeated
  --out .tmp/shots              folder of the sheets`;

const SIZES = [
  { width: 390, height: 844 },
  { width: 820, height: 1180 },
  { width: 1440, height: 900 },
];
const THEMES: Theme[] = ['dark', 'light'];
const GAP = 24;

const { values: options, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    url: { type: 'string' },
    set: { type: 'string', multiple: true, default: [] },
    click: { type: 'string', multiple: true, default: [] },
    out: { type: 'string', default: '.tmp/shots' },
    help: { type: 'boolean', short: 'h' },
  },
});
if (options.help) {
  console.log(HELP);
  process.exit();
}

/** Reads a setting such as "navStyle=bottom", "goals={…}" or "wellnessEnabled". */
function setting(text: string): [key: string, value: unknown] {
  // The group in the pattern keeps everything after the first "=", so a value may contain more of
  // them. A key alone gets "true", which JSON turns into a boolean.
  const [key = '', value = 'true'] = text.split(/=(.*)/s);
  try {
    return [key, JSON.parse(value)];
  } catch {
    // What isn't JSON stays text: "bottom" remains a string, while "5" has become a number.
    return [key, value];
  }
}

const routes = positionals.length ? positionals : ['/'];
/**
 * The settings and the last argument hold for the whole run: one route under `/wellness` is enough
 * to make it true for the others, too.
 */
const studio = await openStudio(
  options.url,
  Object.fromEntries(options.set.map(setting)),
  routes.some((route) => route.startsWith('/wellness')),
);
mkdirSync(options.out, { recursive: true });
for (const route of routes) {
  // The tallest size sets the height of a row: 1180 + 24 = 1204. So the themes begin at 24 and
  // 1228, and the sizes at 24, 438 and 1282 from the left.
  const row = Math.max(...SIZES.map(({ height }) => height)) + GAP;
  const pictures = await Promise.all(
    THEMES.flatMap((theme, line) =>
      SIZES.map(async (size, place) => ({
        input: await studio.shoot({ route, theme, clicks: options.click, ...size }),
        left: GAP + SIZES.slice(0, place).reduce((sum, { width }) => sum + width + GAP, 0),
        top: GAP + line * row,
      })),
    ),
  );
  const width = GAP + SIZES.reduce((sum, size) => sum + size.width + GAP, 0);
  const height = GAP + THEMES.length * row;
  // Turns `/wellness/day` into `wellness-day.png`. Nothing is left of `/`, so its sheet is
  // `start.png`.
  const file = join(
    options.out,
    `${route.replace(/\W+/g, '-').replace(/^-|-$/g, '') || 'start'}.png`,
  );
  await sharp({ create: { width, height, channels: 3, background: '#808590' } })
    .composite(pictures)
    .png()
    .toFile(file);
  console.log(file);
}
await studio.close();
