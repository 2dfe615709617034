import { cp, mkdtemp, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { builtPage } from '../server/page';

const turned = (text: string) =>
  text.replace(
    /-([\w-]{8})(?=\.(?:js|css)\b)/g,
    (_, hash: string) => `-${[...hash].reverse().join('')}`,
  );

/**
 * Copies the built page to a folder of its own, where another build can replace it while it is
 * served.
 */
export async function deployment() {
  const home = await mkdtemp(join(tmpdir(), 'zelvora-page-'));
  const dist = join(home, 'now');
  // Packed files are left out, because each change would have to be packed again.
  await cp(builtPage(), dist, { recursive: true, filter: (file) => !file.endsWith('.br') });
  return {
    dist,
    /**
     * Replaces the build with another one, whose page says which build it is and whose scripts have
     * other names. This works once.
     */
    async deployNext(build: string) {
      const next = join(home, 'next');
      await cp(dist, next, { recursive: true });
      const assets = await readdir(join(next, 'assets'));
      for (const name of assets)
        await rename(join(next, 'assets', name), join(next, 'assets', turned(name)));
      const scripts = assets.filter((name) => name.endsWith('.js'));
      const named = scripts.map((name) => join('assets', turned(name)));
      for (const name of ['index.html', 'worker.js', ...named]) {
        const text = turned(await readFile(join(next, name), 'utf8'))
          .replace('<head>', `<head><meta name="build" content="${build}">`)
          .replace(/"\w+","url":"index\.html"/, `"${build}","url":"index.html"`);
        await writeFile(join(next, name), text);
      }
      await rm(dist, { recursive: true });
      await rename(next, dist);
    },
    remove: () => rm(home, { recursive: true }),
  };
}
