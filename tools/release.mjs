import { chmodSync, cpSync, mkdirSync, rmSync, writeFileSync, readFileSync } from 'node:fs';
import { join, relative, sep } from 'node:path';
import { buildApart, openToAll } from './build.mjs';
import { prepare } from './prepare.mjs';
import { root } from './run.mjs';

// `npm run release` makes the folder `release`. It runs on any machine with Node, without anything
// to build it with.
await prepare({ forServing: true });

const folder = join(root, 'release');
const read = (file) => JSON.parse(readFileSync(join(root, file), 'utf8'));

/** SQLite has binaries, which can't be part of the one file. */
const APART = '@photostructure/sqlite';
/** The parts of its package that are only for compiling it. */
const NEEDLESS = ['src', 'scripts'].map((name) => join(APART, name) + sep);

function copyPackage(name) {
  const from = join(root, 'node_modules');
  const isNeeded = (file) =>
    !NEEDLESS.some((path) => `${relative(from, file)}${sep}`.startsWith(path));
  cpSync(join(from, name), join(folder, 'node_modules', name), {
    recursive: true,
    filter: isNeeded,
  });
  Object.keys(read(join('node_modules', name, 'package.json')).dependencies ?? {}).forEach(
    copyPackage,
  );
}

const page = buildApart();
if (mkdirSync(folder, { recursive: true })) chmodSync(folder, 0o755);
// Whoever runs the release where it was made has their `data` and `.env` in this folder, too.
const made = ['dist', 'node_modules', 'server', 'LICENSE', 'package.json'].map((name) =>
  join(folder, name),
);
for (const path of made) rmSync(path, { recursive: true, force: true });

const { register } = await import('tsx/esm/api');
register();
const { notices } = await import('./notices.ts');
const { build } = await import('vite');
await build({
  configFile: false,
  root,
  publicDir: false,
  logLevel: 'warn',
  resolve: { alias: { '@': join(root, 'src') } },
  plugins: [notices('licences.html', [], '../dist/')],
  ssr: { noExternal: true, external: [APART], target: 'node' },
  build: {
    ssr: 'tools/released.ts',
    outDir: join(folder, 'server'),
    target: 'node20',
    minify: true,
    rolldownOptions: {
      // The faults of tests aren't part of a release.
      external: /\/tests\//,
      output: { entryFileNames: 'main.js', codeSplitting: false },
    },
  },
});

// The source maps are as large as everything else, and only help people who have the sources.
cpSync(page, join(folder, 'dist'), { recursive: true, filter: (file) => !file.endsWith('.map') });
copyPackage(APART);
cpSync(join(root, 'LICENSE'), join(folder, 'LICENSE'));

const { name, version, license, engines } = read('package.json');
const scripts = { start: 'node server/main.js', account: 'node server/main.js account' };
const about = { name, version, license, private: true, type: 'module', engines, scripts };
writeFileSync(join(folder, 'package.json'), `${JSON.stringify(about, null, 2)}\n`);
made.forEach(openToAll);
