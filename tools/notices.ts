import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import type { Plugin } from 'vite';

const require = createRequire(import.meta.url);

interface Work {
  name: string;
  license: string;
  author?: string;
  /** The folder of its package. */
  folder?: string;
}

/** Works inside prebuilt files, whose packages don't contain their licences. */
const INSIDE: Record<string, Work[]> = {
  '@ericblade/quagga2': [
    { name: 'gl-matrix', license: 'MIT', author: 'Brandon Jones, Colin MacKenzie IV' },
    { name: 'lodash', license: 'MIT', author: 'OpenJS Foundation and other contributors' },
    { name: 'ndarray', license: 'MIT', author: 'Mikola Lysenko' },
    { name: 'ndarray-linear-interpolate', license: 'MIT', author: 'Mikola Lysenko' },
    { name: 'ndarray-pixels', license: 'MIT', author: 'Don McCurdy' },
    { name: '@babel/runtime', license: 'MIT', author: 'Sebastian McKenzie and other contributors' },
  ],
  'emoji-picker-element-data': [
    { name: 'emojibase-data', license: 'MIT', author: 'Miles Johnson' },
  ],
  'html5-qrcode': [{ name: 'zxing-js', license: 'Apache-2.0', author: 'ZXing authors' }],
  'zxing-wasm': [{ name: 'zxing-cpp', license: 'Apache-2.0', author: 'ZXing authors' }],
};

/** Packages whose licence stands for others that come without its text. */
const SAMPLES: Record<string, string> = {
  'Apache-2.0': 'emoji-picker-element-data',
  ISC: 'idb',
  MIT: 'svelte',
};

const folderOf = (file: string) =>
  /^.*\/node_modules\/(@[^/]+\/)?[^/]+/.exec(file.replaceAll('\\', '/'))?.[0];

const textsIn = (folder: string, names: RegExp) =>
  readdirSync(folder)
    .filter((name) => names.test(name))
    .map((name) => readFileSync(join(folder, name), 'utf8').trim());
const licencesIn = (folder: string) => textsIn(folder, /^(licen[cs]e|copying)/i);

function sampleOf({ name, license, author = name }: Work): string {
  const sample = SAMPLES[license];
  if (!sample) throw new Error(`${name} comes without the text of its licence, ${license}.`);
  const [text] = licencesIn(folderOf(require.resolve(`${sample}/package.json`))!);
  return `Copyright (c) ${author}\n\n${text!.replace(/^ *copyright \(c\).*\n+/gim, '')}`;
}

function textOf(work: Work): string {
  const { folder } = work;
  const own = folder ? licencesIn(folder) : [];
  const notices = folder ? textsIn(folder, /^notice/i) : [];
  return [...(own.length ? own : [sampleOf(work)]), ...notices].join('\n\n');
}

/** A library in a build file of Android, such as "androidx.browser:browser". */
const LIBRARY = /^\s*(?:implementation|api)[ (]+["']([\w.-]+:[\w.-]+)/gm;
/** Capacitor's plugins name this, too. It is for projects that don't bring Capacitor themselves. */
const CAPACITOR = 'com.capacitorjs:core';

/** Returns the libraries that packages bring into the Android app. Their licences aren't in the packages. */
function librariesOf(folders: string[]): string[] {
  const builds = folders
    .flatMap((folder) => [join(folder, 'android'), join(folder, 'capacitor')])
    .map((folder) => join(folder, 'build.gradle'))
    .filter((file) => existsSync(file));
  const named = builds.flatMap((file) =>
    [...readFileSync(file, 'utf8').matchAll(LIBRARY)].map(([, name]) => name!),
  );
  return [...new Set(named)].filter((name) => name !== CAPACITOR).sort();
}

const escaped = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;');

/** Returns a page with the licences of all packages to which the files belong. */
function noticesFor(files: string[], app: string): string {
  const folders = [...new Set(files.map(folderOf))].filter((folder) => folder !== undefined);
  const works = folders.flatMap((folder): Work[] => {
    const { name, version, license, author } = JSON.parse(
      readFileSync(join(folder, 'package.json'), 'utf8'),
    );
    const own = { name: `${name} ${version}`, license, author: author?.name ?? author, folder };
    return [own, ...(INSIDE[name] ?? [])];
  });
  const parts = works
    .sort((one, other) => one.name.localeCompare(other.name, 'en'))
    .map(
      (work) =>
        `<h2>${work.name}</h2>\n<p>${work.license}</p>\n<pre>${escaped(textOf(work))}</pre>`,
    );
  // The page imports nothing from the frame around it.
  const frame = folders.filter((one) => one.endsWith('@capacitor/core'));
  const libraries = librariesOf([...folders, ...frame.map((one) => join(one, '../android'))]);
  if (libraries.length)
    parts.push(`<h2>In the Android app</h2>
<p>It also contains these libraries, and what they need. Their makers publish the licences.</p>
<pre>${libraries.join('\n')}</pre>`);
  return `<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8" />
    <meta name="viewport" content="width=device-width, initial-scale=1" />
    <title>Licences of what Zelvora contains</title>
    <link rel="icon" href="${app}icons/icon-192.png" />
    <link rel="stylesheet" href="${app}fonts/fonts.css" />
    <link rel="stylesheet" href="${app}help/page.css" />
    <style>
      pre {
        white-space: pre-wrap;
      }
    </style>
  </head>
  <body>
    <h1>What Zelvora contains</h1>
    <p>Zelvora stands on the work of others. These are their licences.</p>
${parts.join('\n')}
  </body>
</html>
`;
}

/** Finds the packages that a source imports. */
const IMPORTED = / from '((?:@[^/']+\/)?[^@./'][^/']*)/g;
const importsOf = (source: string) =>
  [...readFileSync(source, 'utf8').matchAll(IMPORTED)].map(([, name]) => require.resolve(name!));

/**
 * Writes the licences of everything that a build contains. `apart` names sources that are built
 * separately, and `app` is the way from the notices to the built page, whose style they have.
 */
export const notices = (fileName: string, apart: string[] = [], app = '../'): Plugin => ({
  name: 'zelvora:notices',
  apply: 'build',
  generateBundle: {
    order: 'post',
    handler(_, bundle) {
      const files = Object.values(bundle).flatMap((file) =>
        file.type === 'chunk' ? file.moduleIds : file.originalFileNames,
      );
      const source = noticesFor([...files, ...apart.flatMap(importsOf)], app);
      this.emitFile({ type: 'asset', fileName, source });
    },
  },
});
