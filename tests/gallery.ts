/*
 * Builds the widget gallery into a temporary folder and serves it locally until `close` is called.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'vite';
import { listen } from '../server/listen';
import { servePage } from '../server/page';

export interface ServedGallery {
  /** The built page, for a phone to show. */
  folder: string;
  /**
   * Keeps the path dev/gallery because Vite places a built page at its path below the project
   * root.
   */
  url: string;
  close(): Promise<void>;
}

/** Builds the widget kit's own page and serves it. */
export async function serveGallery(): Promise<ServedGallery> {
  const folder = await mkdtemp(join(tmpdir(), 'zelvora-gallery-'));
  const output = { outDir: folder, rolldownOptions: { input: 'dev/gallery/index.html' } };
  await build({ logLevel: 'error', build: { ...output, emptyOutDir: true, sourcemap: false } });
  // Port 0 lets the system pick a free one.
  const server = await listen(servePage(folder, ''), 0, '127.0.0.1');
  return {
    folder,
    url: `${server.url}/dev/gallery/index.html`,
    async close() {
      // The server stops before its files are removed.
      await server.close();
      await rm(folder, { recursive: true });
    },
  };
}
