/*
 * Writes an archive into memory and reads it back, once through a source that is read by position
 * and once through a Blob. The same archive is then cut in half or changed by one bit to see which
 * calls reject. A missing directory fails on opening, while damaged content fails only when that
 * file is read.
 */
import { randomBytes } from 'node:crypto';
import { expect, test } from 'vitest';
import { type ReadableFile, readArchive, writeArchive } from './index';

/** Makes a file in memory that records what was written, and the largest piece that was ever read. */
function file() {
  const pieces: Uint8Array[] = [];
  const writable = new WritableStream<Uint8Array>({ write: (piece) => void pieces.push(piece) });
  return { writable, whole: () => Buffer.concat(pieces) };
}
const sourceOf = (bytes: Uint8Array): ReadableFile => ({
  size: bytes.length,
  // This is a view of the same memory, so a byte changed before reading is seen by the reader.
  read: async (from, length) => bytes.subarray(from, from + length),
});

/** A picture that contains the same bytes as the headers of an archive. */
const photo = Buffer.concat([
  randomBytes(900_000),
  Buffer.from('PK\x03\x04PK\x01\x02PK\x07\x08PK\x05\x06', 'latin1'),
  randomBytes(900_000),
]);

async function archived() {
  const { writable, whole } = file();
  const archive = writeArchive(writable);
  await archive.add('foods.json', '[{"name":"Käse 🧀"}]');
  await archive.add('images/food-1.jpg', photo);
  await archive.add('empty.json', new Blob([]));
  // The directory is written here, so the pieces may be joined only afterwards.
  await archive.finish();
  return whole();
}

test('an archive returns the files that were put in', async () => {
  const bytes = await archived();
  for (const file of [sourceOf(bytes), new Blob([bytes])]) {
    const archive = await readArchive(file);
    // Sizes are in bytes, not characters: the ä takes two and the cheese four, which makes 23.
    expect([...archive.members]).toEqual([
      ['foods.json', 23],
      ['images/food-1.jpg', photo.length],
      ['empty.json', 0],
    ]);
    expect(await archive.text('foods.json')).toBe('[{"name":"Käse 🧀"}]');
    expect(Buffer.from(await archive.bytes('images/food-1.jpg')).equals(photo)).toBe(true);
    await archive.check();
    await expect(archive.text('meals.json')).rejects.toThrow('meals.json is not in the archive');
  }
});

test('a damaged archive is refused, and so is half of one', async () => {
  const bytes = await archived();
  await expect(readArchive(sourceOf(bytes.subarray(0, bytes.length / 2)))).rejects.toThrow();
  await expect(readArchive(new Blob(['a photo']))).rejects.toThrow();
  // This position lies inside the photo, which is stored uncompressed. The directory stays whole,
  // so opening still works and the other files can be read.
  bytes[1_000_000]! ^= 1;
  const archive = await readArchive(sourceOf(bytes));
  await expect(archive.check()).rejects.toThrow();
  await expect(archive.bytes('images/food-1.jpg')).rejects.toThrow();
  expect(await archive.text('foods.json')).toContain('Käse');
});
