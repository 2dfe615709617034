/*
 * Builds a backup archive from the phone's data and streams it into a file. All lists are read
 * before anything is added. The manifest goes in first, then the pictures, and the lists and
 * settings last, because packing replaces the picture addresses in them with names inside the
 * archive. Progress reaches 15 after reading, up to 75 while pictures are packed, and 80 to 100
 * for the rest.
 */
import { APP_VERSION } from '@/app/diagnostics/version';
import { readOwner } from '@/app/session';
import { getAllSettings, USER_PREFS } from '@/app/settings';
import { dbOwnInstallIds } from '@/db';
import { writeArchive, type ArchiveWriter } from '@/domain/archive';
import type { Item } from '@/domain/food-ref';
import type { Food, Meal } from '@/domain/records';
import { translate } from '@/i18n';
import { nowIso } from '@/platform/clock';
import { BACKUP_LISTS, type BackupCounts, type Manifest, type OnBackupProgress } from './format';
import { jsonOf } from './json';
import { readLists, type Lists } from './lists';
import { PackedPictures } from './packed-pictures';

/** Entries and ingredients may have pictures of their own. */
async function packItems<Kind extends Item>(items: Kind[], pictures: PackedPictures) {
  const packed: Kind[] = [];
  for (const item of items) {
    const imgUrl = item.imgUrl && (await pictures.packOwn(item.imgUrl));
    // The parts of a split entry are items themselves and can have pictures and parts of their
    // own, so they go through this same function.
    const parts = '_splitItems' in item && item._splitItems;
    packed.push({
      ...item,
      ...(imgUrl && { imgUrl }),
      ...(parts && { _splitItems: await packItems(parts, pictures) }),
    });
  }
  return packed;
}

async function packPictures(lists: Lists, pictures: PackedPictures, onProgress: OnBackupProgress) {
  // Only these three lists count towards progress. The diary is packed afterwards without any
  // reports.
  const total = lists.foods.length + lists.meals.length + lists.recipes.length;
  let count = 0;
  async function pack<Row extends Food | Meal>(kind: string, rows: Row[]): Promise<Row[]> {
    const packed: Row[] = [];
    for (const row of rows) {
      // The name counts only for a picture that isn't in the archive yet. If two foods share one,
      // both get the member named after the first.
      const imgUrl = row.imgUrl && (await pictures.pack(row.imgUrl, `${kind}-${row.id}`));
      // Both spellings of the address get the new one, so neither is left pointing at the old
      // place. A row without a picture keeps its fields.
      packed.push({
        ...row,
        ...(imgUrl && { imgUrl, img_url: imgUrl }),
        ...('items' in row && { items: await packItems(row.items, pictures) }),
      });
      // Reports every tenth record: 20 of 80 gives 15 + 0.25 * 60 = 30.
      if (++count % 10 === 0)
        onProgress(
          15 + (count / total) * 60,
          translate('device_backup.packing_images', { count, total }),
        );
    }
    return packed;
  }
  // Foods come before the items that refer to them. An entry with the picture of a food then finds
  // it packed and shares it. If the entry came first, a picture from the internet would be marked
  // as outside, and the entry would keep its internet address.
  const foods = await pack('food', lists.foods);
  const meals = await pack('meal', lists.meals);
  const recipes = await pack('recipe', lists.recipes);
  const diary: Lists['diary'] = [];
  for (const day of lists.diary)
    diary.push({ ...day, items: await packItems(day.items, pictures) });
  return { ...lists, foods, meals, recipes, diary };
}

const ownSettings = () =>
  Object.fromEntries(Object.entries(getAllSettings()).filter(([key]) => USER_PREFS.has(key)));

async function write(archive: ArchiveWriter, onProgress: OnBackupProgress): Promise<Manifest> {
  onProgress(0, translate('device_backup.reading_data'));
  const lists = await readLists();
  const settings = ownSettings();
  onProgress(15, translate('device_backup.packing'));
  // `local` is left out of the tag. For an owner of `{ local: true }` nothing remains, so the
  // manifest says null.
  const { local: _here, ...account } = (await readOwner()) ?? {};
  // The counts can be taken before packing, because packing turns each row into exactly one row.
  const manifest: Manifest = {
    version: 1,
    exportedAt: nowIso(),
    appVersion: APP_VERSION,
    counts: {
      ...Object.fromEntries(BACKUP_LISTS.map((name) => [name, lists[name].length])),
      settings: Object.keys(settings).length,
    } as BackupCounts,
    includesImages: true,
    account: account.u ? account : null,
    devices: [...(await dbOwnInstallIds())],
  };
  await archive.add('manifest.json', JSON.stringify(manifest, null, 2));
  const pictures = new PackedPictures(archive);
  const packed = await packPictures(lists, pictures, onProgress);
  const { localUserAvatar: avatar } = settings;
  // This has to happen before `settings.json` is added, or the settings would still hold the
  // address on this phone.
  if (typeof avatar === 'string' && avatar)
    settings.localUserAvatar = await pictures.pack(avatar, 'profile');

  onProgress(80, translate('device_backup.writing'));
  for (const name of BACKUP_LISTS) await archive.add(`${name}.json`, jsonOf(packed[name]));
  await archive.add('settings.json', JSON.stringify(settings, null, 2));
  onProgress(90, translate('device_backup.compressing'));
  await archive.finish();
  onProgress(100, translate('device_backup.done'));
  return manifest;
}

/**
 * Writes all data of this phone, with its pictures, into a file. If anything but a picture can't be
 * read, no file is made: an incomplete backup would be noticed only when somebody needs it.
 */
export async function exportLocalBackup(
  file: WritableStream<Uint8Array>,
  { onProgress = () => {} }: { onProgress?: OnBackupProgress } = {},
): Promise<Manifest> {
  // An archive that fails leaves its stream open. This one can be aborted.
  const { readable, writable } = new TransformStream<Uint8Array, Uint8Array>();
  const cancel = new AbortController();
  // The pipe starts before anything is written. Without a reader, the writes would soon wait
  // forever for room in the stream.
  const stored = readable.pipeTo(file, { signal: cancel.signal });
  // Aborting the pipe also aborts the file's stream, so a broken archive isn't closed as if it
  // were complete.
  const written = write(writeArchive(writable), onProgress).catch((error) => {
    cancel.abort(error);
    throw error;
  });
  try {
    // Both are awaited because the archive can be finished while its last bytes are still on their
    // way to the file.
    return (await Promise.all([written, stored]))[0];
  } finally {
    // `Promise.all` rejects at the first failure. Waiting here lets the pipe come to its end
    // before the caller sees the error, and the empty catch keeps that error from being replaced.
    await stored.catch(() => {});
  }
}
