import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { startPhone } from './in-process';

const installed = new URL('../../node_modules/', import.meta.url).pathname;
const { dependencies } = JSON.parse(
  readFileSync(new URL('../../package.json', import.meta.url), 'utf8'),
) as { dependencies: Record<string, string> };

/** Plugins without an Android side in any package (see docs/architecture.md). */
const OWN = ['HealthConnect'];

/** The Android sources of Capacitor itself and of each package that the app is built with. */
const folders = [
  '@capacitor/android/capacitor',
  ...Object.keys(dependencies).map((name) => `${name}/android`),
]
  .map((folder) => join(installed, folder, 'src/main'))
  .filter((folder) => existsSync(folder));

const sources = folders
  .flatMap((folder) =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((file) => join(folder, file)),
  )
  .filter((file) => /\.(java|kt)$/.test(file))
  .map((file) => readFileSync(file, 'utf8').replace(/\/\*[^]*?\*\/|\/\/.*/g, ''));

const methodsIn = (source: string) =>
  [...source.matchAll(/@PluginMethod\b[^]*?\b(?:void|fun)\s+(\w+)/g)].map(([, name]) => name!);

/** Returns the name that a plugin gives itself, or else that of its class. */
function nameIn(source: string): string | undefined {
  const [, head, className] = /@CapacitorPlugin\b([^]*?)\bclass\s+(\w+)/.exec(source) ?? [];
  return /\bname\s*=\s*"(\w+)"/.exec(head ?? '')?.[1] ?? className;
}

/**
 * Returns the events that a plugin keeps until the page listens. The source may use constants in
 * place of their names.
 */
function patientIn(source: string): string[] {
  const constants = new Map(
    [...source.matchAll(/\b(\w+)\s*=\s*("\w+")/g)].map(([, name, text]) => [name, text]),
  );
  return [...source.matchAll(/notifyListeners\(\s*("?\w+"?),[^;]*?,\s*true\s*\)/g)].map(
    ([, name]) => (constants.get(name) ?? name!).replaceAll('"', ''),
  );
}

const inherited = sources
  .filter((source) => /\bpublic class Plugin \{/.test(source))
  .flatMap(methodsIn);

test('the stand-in’s plugins have no method that Android’s lack', () => {
  const { phone } = startPhone();
  const invented = phone.plugins
    .filter(({ name }) => !OWN.includes(name))
    .flatMap(({ name, methods, patient }) => {
      const source = sources.find((one) => nameIn(one) === name);
      if (!source) return [name];
      const known = [...methodsIn(source), ...inherited];
      const patientOnAndroid = patientIn(source);
      return [
        ...Object.keys(methods).filter((method) => !known.includes(method)),
        ...patient.filter((event) => !patientOnAndroid.includes(event)),
      ].map((what) => `${name}.${what}`);
    });
  expect(invented).toEqual([]);
});
