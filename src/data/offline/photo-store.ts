import { openDB, type DBSchema, type IDBPDatabase } from 'idb';
import { pictureType } from '@/domain/picture-kind';

/** A photo that the server doesn't have yet. */
export interface Photo {
  /** Whose it is, by the same number as the person's outbox. */
  person: string;
  /** The end of its address, `/uploads/<name>`. */
  name: string;
  /** Not a `Blob`, because Safari stores none in a private window. */
  bytes: ArrayBuffer;
}
interface Stores extends DBSchema {
  photos: { key: [person: string, name: string]; value: Photo };
}

/**
 * Photos have a database of their own. Another store in that of the outbox would need a new version of it,
 * and tabs with an older page could store nothing any more.
 */
const NAME = 'zelvora-photos';

let opening: Promise<IDBPDatabase<Stores>> | undefined;

async function open(): Promise<IDBPDatabase<Stores>> {
  const forget = () => (opening = undefined);
  opening ??= openDB<Stores>(NAME, 1, {
    upgrade: (database) =>
      void database.createObjectStore('photos', { keyPath: ['person', 'name'] }),
    terminated: forget,
  });
  opening.catch(forget);
  return opening;
}

export const addressOf = (name: string) => `/uploads/${name}`;
export const asFile = ({ name, bytes }: Photo) =>
  new File([bytes], name, { type: pictureType(name) });

const allOf = (person: string) => IDBKeyRange.bound([person], [person, []]);

/** Rejects if the browser can't store it. */
export const storePhoto = async (photo: Photo) => (await open()).put('photos', photo);
export const readPhoto = async (person: string, name: string) =>
  (await open()).get('photos', [person, name]);
export const dropPhoto = async (person: string, name: string) =>
  (await open()).delete('photos', [person, name]);
export const dropPhotos = async (person: string) => (await open()).delete('photos', allOf(person));

/** Returns the names of a person's photos, the oldest first. A browser that can't store any has none. */
export const photosOf = async (person: string): Promise<string[]> =>
  open()
    .then((database) => database.getAllKeys('photos', allOf(person)))
    .then(
      (keys) => keys.map(([, name]) => name),
      () => [],
    );

/** Gives somebody's photos to another person. Never rejects, because those who call it have to go on. */
export async function movePhotos(from: string, to: string): Promise<void> {
  try {
    const { store, done } = (await open()).transaction('photos', 'readwrite');
    for (const photo of await store.getAll(allOf(from))) {
      await store.put({ ...photo, person: to });
      await store.delete([from, photo.name]);
    }
    await done;
  } catch (error) {
    console.warn('[offline] photos could not be moved:', (error as Error).message);
  }
}
