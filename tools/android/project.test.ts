/*
 * Checks the Android project that `makeProject` writes, using real files in a temporary copy of
 * the app's settings. The first test compares the plugins imported in `src/platform` with the
 * Gradle settings, then the permissions named in the plugins' sources with the manifests. The
 * second runs `makeProject` twice on one folder to show what is updated and what is kept.
 */
import {
  cpSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
} from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { makeProject } from './project.mjs';

const root = new URL('../../', import.meta.url).pathname;

/** Makes a project in a folder of its own, from a page with one line. */
function newProject() {
  mkdirSync(join(root, '.tmp'), { recursive: true });
  const folder = mkdtempSync(join(root, '.tmp', 'android-'));
  // Registers the cleanup with the running test, so this function can only be called from inside
  // one.
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  for (const file of ['package.json', 'capacitor.config.json'])
    cpSync(join(root, file), join(folder, file));
  cpSync(join(root, 'index.html'), join(folder, 'dist/index.html'));
  // A link is enough for packages to be found under the folder, and the cleanup removes the link,
  // not the packages.
  symlinkSync(join(root, 'node_modules'), join(folder, 'node_modules'));
  makeProject(folder);
  return folder;
}

const filesIn = (folder: string, ending: RegExp) =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((file) => ending.test(file))
    .map((file) => readFileSync(join(folder, file), 'utf8'));

/**
 * Collects the first capture group of each match, without duplicates and sorted, so `pattern`
 * needs the g flag and a group.
 */
const allOf = (pattern: RegExp, texts: string[]) =>
  [
    ...new Set(texts.flatMap((text) => [...text.matchAll(pattern)].map(([, found]) => found!))),
  ].sort();

test('the Android project has each plugin of the app, and what these ask Android for', () => {
  const folder = newProject();
  const read = (file: string) => readFileSync(join(folder, 'android', file), 'utf8');

  const imported = allOf(
    /(?:from|import\()\s*'(@[^/']+\/[^/']+)'/g,
    filesIn(join(root, 'src/platform'), /(?<!\.test)\.ts$/),
  ).filter((name) => name.startsWith('@capa') || /capacitor/.test(name));
  const inProject = allOf(/node_modules\/(@[^/']+\/[^/']+)\/android/g, [
    read('capacitor.settings.gradle'),
  ]);
  const plugins = imported.filter((name) => name !== '@capacitor/core');
  // Without a lower limit, a pattern that matches nothing would let the next check pass on an
  // empty list.
  expect(plugins.length).toBeGreaterThan(10);
  expect(plugins.filter((name) => !inProject.includes(name))).toEqual([]);

  const packages = inProject.map((name) => join(root, 'node_modules', name, 'android/src/main'));
  const sources = packages.flatMap((path) => filesIn(path, /\.(java|kt)$/));
  const manifests = packages.flatMap((path) => filesIn(path, /AndroidManifest\.xml$/));
  const manifest = read('app/src/main/AndroidManifest.xml');
  // A permission may stand in the app's manifest or in a plugin's own, because Gradle merges them.
  const declared = allOf(/uses-permission\s+android:name="android\.permission\.(\w+)"/g, [
    manifest,
    ...manifests,
  ]);
  const wanted = allOf(/\bManifest\.permission\.(\w+)/g, sources);
  expect(wanted).toContain('CAMERA');
  expect(wanted.filter((permission) => !declared.includes(permission))).toEqual([]);

  expect(manifest).toContain('<data android:scheme="zelvora" />');
  expect(manifest).toContain('android:allowBackup="false"');
  expect(manifest).toContain('android:requestLegacyExternalStorage="true"');
});

test('a newer page comes into a project, and what somebody has added there stays', () => {
  const folder = newProject();
  const page = 'android/app/src/main/assets/public/new.html';
  for (const name of ['new.html', 'new.html.br', 'new.js.map'])
    cpSync(join(root, 'index.html'), join(folder, 'dist', name));
  cpSync(join(root, 'index.html'), join(folder, 'android/app/own-key.jks'));
  makeProject(folder);
  expect(readdirSync(join(folder, 'android/app'))).toContain('own-key.jks');
  expect(readFileSync(join(folder, page), 'utf8')).toContain('Zelvora');
  // The packed copy and the source map lie in `dist`, too, but must not reach the assets.
  expect(readdirSync(join(folder, page, '..')).filter((name) => /new\./.test(name))).toEqual([
    'new.html',
  ]);
  const build = readFileSync(join(folder, 'android/app/build.gradle'), 'utf8');
  // The second run must not add the line to the Gradle file again.
  expect(build.match(/zelvora\.gradle/g)).toHaveLength(1);
});
