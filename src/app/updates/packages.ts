import { APP_VERSION } from '@/app/diagnostics/version';
import { DAY, DAYS_A_WEEK } from '@/domain/lengths-of-time';
import { isPackage, versionOfFile, type AndroidPackage, type ReleaseInfo } from '@/domain/releases';
import { compareSemver } from '@/domain/versions';
import { translate } from '@/i18n';
import { now } from '@/platform/clock';
import { deleteFile, listFolder, makeFolder } from '@/platform/files';
import { isNative } from '@/platform/native';
import { digestOf, openInstaller } from '@/platform/packages';
import { downloadFile } from '@/platform/transfer';
import { USER_AGENT } from './check';

/* A phone keeps at most one Android package: that of the release which was last offered. */

const FOLDER = 'updates';
const pathOf = (name: string) => `${FOLDER}/${name}`;
const isApk = ({ name }: { name: string }) => /\.apk$/i.test(name);
const files = () => listFolder(FOLDER).catch(() => []);

export interface UpdateCache {
  files: { name: string; size: number; version: string }[];
  totalBytes: number;
}

export async function getUpdateCacheInfo(): Promise<UpdateCache | null> {
  if (!isNative) return null;
  const packages = (await files()).map(({ name, size }) => {
    return { name, size: size ?? 0, version: versionOfFile(name) };
  });
  return { files: packages, totalBytes: packages.reduce((sum, { size }) => sum + size, 0) };
}

const remove = async (those: { name: string }[]) =>
  void (await Promise.allSettled(those.map(({ name }) => deleteFile(pathOf(name)))));

export const clearUpdateCache = async () => remove(await files());

/** Deletes packages that are installed by now, or that have been there for long. */
export async function cleanUpdateCache({ alsoOlderThanDays = DAYS_A_WEEK } = {}): Promise<void> {
  const oldest = now().getTime() - alsoOlderThanDays * DAY;
  const isStale = ({ name, mtime }: { name: string; mtime?: number }) =>
    compareSemver(versionOfFile(name), APP_VERSION) !== 1 || (!!mtime && mtime < oldest);
  await remove((await files()).filter((file) => isApk(file) && isStale(file)));
}

/** A release that an earlier version stored may lack the checksum that is needed to trust its package. */
const packageOf = (release: ReleaseInfo | null): AndroidPackage | null =>
  release?.apkAsset && isPackage(release.apkAsset) ? release.apkAsset : null;

/** Whether the release's package has been downloaded completely. */
export async function isApkStaged(release: ReleaseInfo | null): Promise<boolean> {
  const wanted = isNative && packageOf(release);
  if (!wanted) return false;
  return (await files()).some(({ name, size }) => name === wanted.name && size === wanted.size);
}

/** Makes sure that a package is the one that the list of releases describes, before anything opens it. */
async function check({ name, digest }: AndroidPackage): Promise<void> {
  const found = await digestOf(pathOf(name));
  if (`sha256:${found}` === digest.toLowerCase()) return;
  await deleteFile(pathOf(name));
  throw new Error(translate('updates.errors.other_file', { name }));
}

/** Downloads a release's package, unless it is there, and opens the phone's installer with it. */
export async function downloadAndInstallApk(
  release: ReleaseInfo,
  onprogress: (percent: number) => void,
): Promise<void> {
  if (!isNative) throw new Error(translate('updates.errors.android_only'));
  const wanted = packageOf(release);
  if (!wanted) throw new Error(translate('updates.errors.no_package'));
  await makeFolder(FOLDER).catch((error: Error) => {
    if (!/exist/i.test(error.message)) throw error;
  });
  const path = pathOf(wanted.name);
  if (!(await isApkStaged(release))) {
    await remove((await files()).filter(isApk));
    await downloadFile(wanted.url, path, {
      headers: { 'User-Agent': USER_AGENT },
      onprogress: (part) => onprogress(Math.min(99, Math.floor(part * 100))),
    }).catch((error: Error) => {
      throw new Error(error.message || translate('updates.errors.download_failed'));
    });
  }
  await check(wanted);
  onprogress(100);
  await openInstaller(path).catch((error: Error) => {
    throw new Error(translate('updates.errors.installer', { error: error.message }));
  });
}
