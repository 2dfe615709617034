import { randomBytes } from 'node:crypto';
import { mkdirSync, statSync, writeFileSync } from 'node:fs';
import { alternate } from './figure';
import { onPhone, time } from './phone';

const PHOTOS = 100;
const MEGABYTE = 1024 * 1024;

export const backup = onPhone(
  {
    what: 'A backup of ten years with 100 MB of photos',
    beside: 'writing as many bytes to the phone',
    atMost: 3,
  },
  async ({ ZvApi, device, plain }) => {
    const { localBackupUri, makeLocalBackup } = await import('@/data/device/backup');
    const { writeFile } = await import('@/platform/large-files');
    const { forgetFoods } = await import('@/db/foods');
    mkdirSync(device.file('/files/uploads'), { recursive: true });
    const show = plain.prepare('UPDATE foods SET img_url = ? WHERE id = ?');
    for (let id = 1; id <= PHOTOS; id++) {
      const file = `/files/uploads/img_${1_700_000_000_000 + id}_photo.jpg`;
      writeFileSync(device.file(file), randomBytes(MEGABYTE));
      show.run(`file://${file}`, id);
    }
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
        time(() => {
          const bytes = new Blob([new Uint8Array(size)]).stream();
          return bytes.pipeTo(writeFile('as-many-bytes'));
        }),
    );
  },
);
