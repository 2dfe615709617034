import { keptImageCopies, setImageMap } from '@/app/runtime';
import { HEAD_LENGTH } from '@/domain/picture-kind';
import { fileOf } from '@/platform/data-url';
import { nameForPicture } from '@/platform/new-picture';
import { currentPerson, openOfflineDb } from './database';
import { shrinkPhotoForOutbox } from './photo';
import { addressOf, asFile, photosOf, readPhoto, storePhoto, type Photo } from './photo-store';
import { sendPhotos } from './send-photos';

/** Shows a photo on this page. The address ends with that of the photo, because it may outlive the page. */
function show(photo: Photo): void {
  const address = addressOf(photo.name);
  const shown = `${URL.createObjectURL(asFile(photo))}#${address}`;
  setImageMap({ ...keptImageCopies(), [address]: shown });
}

/** Shows the photos that wait for the server. Call this before any screen shows their records. */
export async function showPhotos(): Promise<void> {
  const person = currentPerson();
  // This may bring them photos from the time before their account.
  await openOfflineDb();
  for (const name of await photosOf(person)) {
    const photo = !keptImageCopies()[addressOf(name)] && (await readPhoto(person, name));
    if (photo && person === currentPerson()) show(photo);
  }
}

/** Call this when somebody else signs in. */
export const hidePhotos = () => setImageMap(null);

async function named(file: Blob): Promise<Photo | undefined> {
  const bytes = await file.arrayBuffer();
  const head = new Uint8Array(bytes).subarray(0, HEAD_LENGTH);
  const name = nameForPicture(String.fromCharCode(...head));
  return name ? { person: currentPerson(), name, bytes } : undefined;
}

/** Draws a picture anew, because this browser may know kinds that others can't show. */
const redrawn = (file: File) =>
  shrinkPhotoForOutbox(file).then(
    (text) => named(fileOf(text)),
    () => undefined,
  );

/**
 * Stores a new photo, and sends it soon. Returns the address that it has from now on, or undefined if
 * this browser can't store it.
 */
export async function keepPhoto(file: File): Promise<string | undefined> {
  const photo = (await named(file)) ?? (await redrawn(file));
  if (!photo) return undefined;
  try {
    await storePhoto(photo);
  } catch (error) {
    console.warn('[offline] a photo could not be stored:', (error as Error).message);
    return undefined;
  }
  show(photo);
  void sendPhotos();
  return addressOf(photo.name);
}
