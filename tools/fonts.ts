/*
 * Provides the app's fonts and their stylesheet as a Vite plugin, under the same names in
 * development and in a build. The development server reads whole font files from the packages on
 * request. A build cuts them down first: the icons according to the app's sources, the text fonts
 * to their characters and weights. The table of ranges drives the file names, the stylesheet and
 * the cutting, so these stay in step.
 */
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import type { Plugin } from 'vite';
import subsetFont from 'subset-font';
import { onlyNamedIcons } from './icon-font.ts';

const require = createRequire(import.meta.url);
const inter = (subset: string) =>
  `@fontsource-variable/inter/files/inter-${subset}-wght-normal.woff2`;

/** The fonts come from their packages. Each server serves them itself, under fixed names. */
const ICONS = 'material-symbols-rounded.woff2';
const files: Record<string, string> = { [ICONS]: `@material-symbols/font-400/${ICONS}` };
const ranges: Record<string, string> = {
  'cyrillic-ext': 'U+0460-052F,U+1C80-1C8A,U+20B4,U+2DE0-2DFF,U+A640-A69F,U+FE2E-FE2F',
  cyrillic: 'U+0301,U+0400-045F,U+0490-0491,U+04B0-04B1,U+2116',
  'greek-ext': 'U+1F00-1FFF',
  greek: 'U+0370-0377,U+037A-037F,U+0384-038A,U+038C,U+038E-03A1,U+03A3-03FF',
  vietnamese:
    'U+0102-0103,U+0110-0111,U+0128-0129,U+0168-0169,U+01A0-01A1,U+01AF-01B0,U+0300-0301,U+0303-0304,U+0308-0309,U+0323,U+0329,U+1EA0-1EF9,U+20AB',
  'latin-ext':
    'U+0100-02BA,U+02BD-02C5,U+02C7-02CC,U+02CE-02D7,U+02DD-02FF,U+0304,U+0308,U+0329,U+1D00-1DBF,U+1E00-1E9F,U+1EF2-1EFF,U+2020,U+20A0-20AB,U+20AD-20C0,U+2113,U+2C60-2C7F,U+A720-A7FF',
  latin:
    'U+0000-00FF,U+0131,U+0152-0153,U+02BB-02BC,U+02C6,U+02DA,U+02DC,U+0304,U+0308,U+0329,U+2000-206F,U+20AC,U+2122,U+2191,U+2193,U+2212,U+2215,U+FEFF,U+FFFD',
};
const TEXT = 'font-weight:400 800;font-display:swap;';
for (const subset of Object.keys(ranges)) files[`inter-${subset}.woff2`] = inter(subset);

const face = (family: string, file: string, more: string) =>
  `@font-face{font-family:${family};src:url(./${file}) format("woff2");${more}}`;

/**
 * Where ranges overlap, the later face wins, so the digits must come after the `latin` face whose
 * file they share.
 */
const stylesheet = [
  ...Object.entries(ranges).map(([subset, range]) =>
    face('Inter', `inter-${subset}.woff2`, `${TEXT}unicode-range:${range}`),
  ),
  // Digits of equal width. A rule in the stylesheet would widen hyphens, too.
  face('Inter', 'inter-latin.woff2', `${TEXT}unicode-range:U+30-39;font-feature-settings:"tnum"`),
  face('"Material Symbols Rounded"', ICONS, 'font-weight:400;font-display:block'),
].join('\n');

/** Returns the characters of a range, which is written as in a stylesheet. */
const signsOf = (range: string) =>
  range.split(',').flatMap((part) => {
    // A single sign is a range of one: 'U+20B4' has no second part, so `to` takes the value of
    // `from`.
    const [from, to = from] = part
      .slice('U+'.length)
      .split('-')
      .map((sign) => parseInt(sign, 16));
    // Both ends are included, hence the 1: 'U+0490-0491' gives two characters.
    return Array.from({ length: to! - from! + 1 }, (_, sign) => String.fromCodePoint(from! + sign));
  });

/**
 * The app uses only these weights. With thinner and bolder ones a font would be half as large
 * again.
 */
const WEIGHTS = { wght: { min: 400, max: 800 } };
const onlyUsedWeights = (font: Buffer, range: string) =>
  subsetFont(font, signsOf(range).join(''), { targetFormat: 'woff2', variationAxes: WEIGHTS });

/**
 * Finds a font by its fixed name. A name without an entry gives undefined, and the development
 * server then hands the request on.
 */
const read = (name: string): Buffer | undefined => {
  if (name === 'fonts.css') return Buffer.from(stylesheet);
  const source = files[name];
  return source ? readFileSync(require.resolve(source)) : undefined;
};

export function fonts(): Plugin {
  return {
    name: 'zelvora-fonts',
    configureServer(server) {
      server.middlewares.use((request, response, next) => {
        // Takes the name up to a slash or a question mark, so '/fonts/inter-greek.woff2?a' gives
        // 'inter-greek.woff2'.
        const name = /\/fonts\/([^/?]+)/.exec(request.url ?? '')?.[1];
        const content = name && read(name);
        if (!content) return next();
        response.setHeader('Content-Type', name.endsWith('.css') ? 'text/css' : 'font/woff2');
        response.end(content);
      });
    },
    async generateBundle() {
      // One Svelte file can appear as several modules that differ only after the question mark.
      // Without that part they become one path, which can be read from disk.
      const modules = [...this.getModuleIds()].map((id) => id.replace(/\?.*/, ''));
      const own = [...new Set(modules)].filter((id) => /\/src\/.*\.(ts|svelte)$/.test(id));
      const sources = own.map((id) => readFileSync(id, 'utf8'));
      // `fileName` keeps the name as it is, without a hash, because the stylesheet refers to the
      // fonts by these names. The stylesheet itself has no entry in `files`, and so no original
      // file.
      const emit = (name: string, source: string | Buffer) =>
        this.emitFile({
          type: 'asset',
          fileName: `fonts/${name}`,
          originalFileName: files[name] && require.resolve(files[name]),
          source,
        });
      emit('fonts.css', stylesheet);
      emit(ICONS, await onlyNamedIcons(read(ICONS)!, sources));
      // Each file keeps just the characters that the stylesheet promises for it.
      for (const [subset, range] of Object.entries(ranges)) {
        const name = `inter-${subset}.woff2`;
        emit(name, await onlyUsedWeights(read(name)!, range));
      }
    },
  };
}
