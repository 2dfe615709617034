import { readdirSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';

/** Returns the variables that the files of a folder define, each with its file. */
const variablesIn = (folder: string, ending: string) =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((file) => file.endsWith(ending))
    .flatMap((file) =>
      [...readFileSync(`${folder}/${file}`, 'utf8').matchAll(/^\s+(--[\w-]+):/gm)].map(
        ([, name]) => ({ file, name: name! }),
      ),
    );

// All that lies inside such a component, a switch in a sheet for one, would lose its colour.
test('no component redefines a variable of the styles', () => {
  const common = new Set(variablesIn('src/styles', '.css').map(({ name }) => name));
  expect(common).toContain('--edge');
  const own = variablesIn('src/components', '.svelte');
  expect(own.filter(({ name }) => common.has(name))).toEqual([]);
});
