import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import type { Plugin } from 'vite';
import { typeOf } from '../server/page.ts';
import { EMOJI_LANGUAGES, EMOJI_PACKAGE, emojiIn } from './emoji.ts';

const require = createRequire(import.meta.url);
const wasm = require.resolve('zxing-wasm/reader/zxing_reader.wasm');

/**
 * The engines that read barcodes. They are too large for the page's own scripts, so each is fetched
 * when it is needed.
 */
const files: Record<string, string> = {
  'zxing.js': join(dirname(wasm), '../iife/reader/index.js'),
  'zxing_reader.wasm': wasm,
  'html5-qrcode.js': require.resolve('html5-qrcode/html5-qrcode.min.js'),
  'quagga2.js': require.resolve('@ericblade/quagga2/dist/quagga.min.js'),
};

/** What is served under each name, and the file from whose package it comes. */
const contents: Record<string, { from: string; read: () => string | Buffer }> = {
  ...Object.fromEntries(
    Object.entries(files).map(([name, from]) => [name, { from, read: () => readFileSync(from) }]),
  ),
  ...Object.fromEntries(
    EMOJI_LANGUAGES.map((code) => [
      `emoji-${code}.json`,
      { from: EMOJI_PACKAGE, read: () => emojiIn(code) },
    ]),
  ),
};

/** Serves these libraries under `vendor/`, as they are in their packages, and the names of emoji. */
export function vendor(): Plugin {
  return {
    name: 'zelvora-vendor',
    configureServer(server) {
      server.middlewares.use('/vendor', (request, response, next) => {
        const name = (request.url ?? '').replace(/^\/|\?.*/g, '');
        const content = contents[name];
        if (!content) return next();
        response.setHeader('Content-Type', typeOf(name));
        response.end(content.read());
      });
    },
    generateBundle() {
      for (const [name, { from, read }] of Object.entries(contents))
        this.emitFile({
          type: 'asset',
          fileName: `vendor/${name}`,
          originalFileName: from,
          source: read(),
        });
    },
  };
}
