import { mkdirSync, mkdtempSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build, type Rolldown } from 'vite';
import { texts } from '../../tools/texts';

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url));

/**
 * Builds two programs for Node: a device, and the page that runs on it, made of the client's own
 * modules. They get a folder of their own.
 */
export async function buildDevice(): Promise<string> {
  const cache = here('../../node_modules/.cache');
  mkdirSync(cache, { recursive: true });
  const outDir = mkdtempSync(join(cache, 'device-'));
  const program = (name: string, output: Rolldown.OutputOptions = {}) =>
    build({
      configFile: false,
      logLevel: 'warn',
      publicDir: false,
      plugins: [texts()],
      resolve: { alias: { '@': here('../../src') } },
      ssr: { noExternal: true, external: ['@photostructure/sqlite', 'fake-indexeddb'] },
      build: {
        ssr: here(`${name}.ts`),
        outDir,
        emptyOutDir: false,
        target: 'node20',
        rolldownOptions: { output },
      },
    });
  // A tab runs the page in one piece, because Node loads each module only once.
  const inOnePiece = { format: 'cjs', codeSplitting: false, entryFileNames: 'page.cjs' } as const;
  await Promise.all([program('device'), program('page', inOnePiece)]);
  return join(outDir, 'device.js');
}
