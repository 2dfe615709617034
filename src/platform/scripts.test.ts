import { expect, test, vi } from 'vitest';
import { importWhenHere } from './scripts';

const FILES = ['./Sheet.js', './Field.js'];
vi.stubGlobal('navigator', {});
const IMPORTER = 'https://home.example/food/assets/index.js';

test('a script is imported only when all its files have arrived', async () => {
  const answers = vi.fn<typeof fetch>(async () => new Response('code'));
  vi.stubGlobal('fetch', answers);
  const load = vi.fn(async () => 'a sheet');
  const open = () => importWhenHere(load, FILES, IMPORTER);

  answers.mockRejectedValueOnce(new TypeError('Failed to fetch'));
  await expect(open()).rejects.toMatchObject({ isOutdated: false });
  answers.mockResolvedValueOnce(new Response('', { status: 404 }));
  await expect(open()).rejects.toMatchObject({ isOutdated: true });
  expect(load).not.toHaveBeenCalled();

  expect(await open()).toBe('a sheet');
  expect(answers.mock.calls.map(([url]) => url)).toEqual([
    'https://home.example/food/assets/Sheet.js',
    'https://home.example/food/assets/Field.js',
    'https://home.example/food/assets/Sheet.js',
    'https://home.example/food/assets/Sheet.js',
  ]);
});
