import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import type { Plugin } from 'vite';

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

/** Serves these libraries under `vendor/`, as they are in their packages. */
export function vendor(): Plugin {
  return {
    name: 'zelvora-vendor',
    configureServer(server) {
      server.middlewares.use('/vendor', (request, response, next) => {
        const file = files[(request.url ?? '').replace(/^\/|\?.*/g, '')];
        if (!file) return next();
        response.setHeader(
          'Content-Type',
          file.endsWith('.js') ? 'text/javascript' : 'application/wasm',
        );
        response.end(readFileSync(file));
      });
    },
    generateBundle() {
      for (const [name, file] of Object.entries(files))
        this.emitFile({ type: 'asset', fileName: `vendor/${name}`, source: readFileSync(file) });
    },
  };
}
