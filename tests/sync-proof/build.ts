import { mkdirSync, mkdtempSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'vite';
import { texts } from '../../tools/texts';

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url));

/** Builds the client's own modules into a program for Node. It gets a folder of its own. */
export async function buildDevice(): Promise<string> {
  const cache = here('../../node_modules/.cache');
  mkdirSync(cache, { recursive: true });
  const outDir = mkdtempSync(join(cache, 'device-'));
  await build({
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    plugins: [texts()],
    resolve: { alias: { '@': here('../../src') } },
    ssr: { noExternal: true, external: ['@photostructure/sqlite', 'fake-indexeddb'] },
    build: { ssr: here('device.ts'), outDir, emptyOutDir: false, target: 'node20' },
  });
  return join(outDir, 'device.js');
}
