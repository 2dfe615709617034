import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { join, resolve, sep } from 'node:path';
import { fileURLToPath } from 'node:url';
import { Hono } from 'hono';
import { etag, RETAINED_304_HEADERS } from 'hono/etag';
import { getMimeType, mimes } from 'hono/utils/mime';

/** Returns the folder of the built page. */
export const builtPage = () =>
  resolve(process.env.DIST_DIR ?? fileURLToPath(new URL('../dist', import.meta.url)));

/** An SVG file names its encoding itself. */
const TYPES = { ...mimes, svg: 'image/svg+xml' };

export const typeOf = (file: string) => getMimeType(file, TYPES) ?? 'application/octet-stream';

/** Only files in `assets` get another name when their content changes. */
function cacheFor(path: string): string {
  if (path.startsWith('/assets/')) return 'public, max-age=31536000, immutable';
  return path.startsWith('/fonts/') ? 'public, max-age=86400' : 'no-cache';
}

function decoded(path: string): string | undefined {
  try {
    return decodeURIComponent(path);
  } catch {
    return undefined;
  }
}

const WORKER = '/worker.js';
const POLICY = 'Content-Security-Policy';

/**
 * Returns the policy by which a browser runs only the scripts of this page. Whatever text somebody gets into
 * it stays text. The barcode scanner needs WebAssembly, and makes its own worker.
 */
function policyOf(html: string): string {
  const hashes = [...html.matchAll(/<script>(.*?)<\/script>/gs)].map(
    ([, script]) => `'sha256-${createHash('sha256').update(script!).digest('base64')}'`,
  );
  return [
    `script-src 'self' 'wasm-unsafe-eval' ${hashes.join(' ')}`,
    "worker-src 'self' blob:",
    "object-src 'none'",
    "base-uri 'none'",
    "frame-ancestors 'none'",
  ].join('; ');
}

/** Without the policy, "not modified" would take it from the page that the browser has kept. */
const keepPolicy = etag({ retainedHeaders: [...RETAINED_304_HEADERS, POLICY] });

/**
 * Returns a worker that ends itself and leads open pages to `home`. A browser that knew the app under
 * another path still has its worker there, which answers before the server is asked.
 */
const lastWorker = (home: string) => `
  self.addEventListener('install', () => {
    self.skipWaiting();
    // Chromium may wait for the old worker for minutes, and the old page registers it again and again.
    // At the root the next load can ask the server, which leads to the new address.
    const isAtRoot = self.registration.scope === self.origin + '/';
    const letGo = () => self.registration.waiting && self.registration.unregister();
    if (isAtRoot) setInterval(letGo, 1000);
  });
  self.addEventListener('activate', async () => {
    await self.registration.unregister();
    for (const page of await self.clients.matchAll({ type: 'window' })) page.navigate(${JSON.stringify(home)});
  });`;

/**
 * Serves the files of the built page under a path such as "/zelvora", or at the root. `script` runs
 * before the page's own scripts. It also stands in the worker, so that a browser notices when it
 * has changed.
 */
export function servePage(folder: string, script: string, basePath = ''): Hono {
  return new Hono().use(keepPolicy).get('*', async (c) => {
    if (basePath && [basePath, '/'].includes(c.req.path)) return c.redirect(`${basePath}/`);
    if (c.req.path.endsWith(WORKER) && c.req.path !== basePath + WORKER) {
      const headers = { 'Content-Type': typeOf(WORKER), 'Cache-Control': cacheFor(WORKER) };
      return c.body(lastWorker(`${basePath}/`), 200, headers);
    }
    if (!c.req.path.startsWith(`${basePath}/`)) return c.notFound();
    const path = decoded(c.req.path.slice(basePath.length));
    if (!path) return c.text('There is no such address.', 400);
    const file = resolve(join(folder, path === '/' ? 'index.html' : path));
    if (!file.startsWith(folder + sep)) return c.notFound();
    const packed = /\bbr\b/.test(c.req.header('accept-encoding') ?? '')
      ? await readFile(`${file}.br`).catch(() => null)
      : null;
    const content = packed ?? (await readFile(file).catch(() => null));
    if (!content) return c.notFound();
    c.header('Content-Type', typeOf(file));
    c.header('Cache-Control', cacheFor(path));
    c.header('Vary', 'Accept-Encoding');
    if (packed) c.header('Content-Encoding', 'br');
    if (path === WORKER) return c.body(`${script}\n${content.toString()}`);
    if (!file.endsWith('index.html')) return c.body(new Uint8Array(content));
    const html = content
      .toString()
      .replace('<head>', (head) => `${head}<script>${script}</script>`);
    c.header(POLICY, policyOf(html));
    return c.body(html);
  });
}
