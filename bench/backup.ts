/*
 * Times a whole local backup, photos included, against reading the same photos and writing a file
 * as large as the backup. The photos are made and linked to foods first. In each round the backup
 * has to run before its baseline, which takes the size from a variable that both share.
 */
import { randomBytes } from 'node:crypto';
import { mkdirSync, statSync, writeFileSync } from 'node:fs';
import { alternate } from './figure';
import { onPhone, time } from './phone';

const PHOTOS = 100;
const MEGABYTE = 1024 * 1024;

export const backup = onPhone(
  {
    what: 'A backup of ten years with 100 MB of photos',
    beside: 'reading the photos and writing as many bytes to the phone',
    atMost: 3,
  },
  async ({ ZvApi, device, plain }) => {
    const { localBackupUri, makeLocalBackup } = await import('@/data/device/backup');
    const { openFile, writeFile } = await import('@/platform/large-files');
    const { forgetFoods } = await import('@/db/foods');
    mkdirSync(device.file('/files/uploads'), { recursive: true });
    const show = plain.prepare('UPDATE foods SET img_url = ? WHERE id = ?');
    const photos = Array.from(
      { length: PHOTOS },
      (_, photo) => `uploads/img_${1_700_000_000_000 + photo}_photo.jpg`,
    );
    for (const [id, photo] of photos.entries()) {
      // Random bytes hardly compress, so each photo keeps its full weight.
      writeFileSync(device.file(`/files/${photo}`), randomBytes(MEGABYTE));
      // Ids start at 1: photo 0 goes to food 1, photo 99 to food 100.
      show.run(`file:///files/${photo}`, id + 1);
    }
    // Plain SQL changed the rows without the app's modules, so the foods are read anew.
    forgetFoods();
    await ZvApi.getFoods();

    let size = 0;
    return alternate(
      2,
      () =>
        time(async () => {
          const uri = await localBackupUri(await makeLocalBackup());
          size = statSync(device.file(uri.replace('file://', ''))).size;
        }),
      () =>
        time(async () => {
          for (const photo of photos) await (await openFile(photo)).read(0, MEGABYTE);
          const bytes = new Blob([new Uint8Array(size)]).stream();
          await bytes.pipeTo(writeFile('as-many-bytes'));
        }),
    );
  },
);
