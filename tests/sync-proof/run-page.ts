/*
 * Reads `page.cjs` once on import and compiles it again for each call, so every run has its own
 * exports and top-level variables.
 */
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { compileFunction } from 'node:vm';

export type Page = typeof import('./page');

const file = join(import.meta.dirname, 'page.cjs');
const code = readFileSync(file, 'utf8');

/** Runs the page's program anew. What is in `own` takes the place of this process's globals. */
export function runPage(own: object = {}): Page {
  const page = {} as Page;
  // Only reads are trapped. A write through `window` or `globalThis` lands in `own` and leaves
  // this process's globals as they were.
  const all: object = new Proxy(own, {
    get: (_, name) => Reflect.get(name in own ? own : globalThis, name),
    has: (_, name) => name in own || name in globalThis,
  });
  // The caller's `own` is changed here. It gains the three global names, so that bare names and
  // `window.name` find the same values.
  const run = compileFunction(code, ['exports', 'require'], {
    filename: file,
    contextExtensions: [Object.assign(own, { globalThis: all, window: all, self: all })],
  });
  run(page, createRequire(import.meta.url));
  return page;
}
