import { parseUrl } from './parse-url';
import { compareSemver } from './versions';

export type UpdateChannel = 'stable' | 'dev';

/** An Android package. */
export interface AndroidPackage {
  name: string;
  url: string;
  size: number;
  /** The checksum of its content: "sha256:" and 64 digits. */
  digest: string;
}

/** A release of the app. */
export interface ReleaseInfo {
  version: string;
  name: string;
  /** In Markdown. */
  notes: string;
  notesUrl: string;
  publishedAt: string;
  /** Null if the release has none, and in a browser. */
  apkAsset: AndroidPackage | null;
}

/** A release in the form in which GitHub lists it. */
export interface ListedRelease {
  tag_name?: string | null;
  name?: string | null;
  body?: string | null;
  html_url?: string | null;
  published_at?: string | null;
  prerelease?: boolean;
  assets?: ListedAsset[];
}
interface ListedAsset {
  name?: string;
  browser_download_url?: string;
  size?: number;
  digest?: string | null;
}

/**
 * Returns the address of the list of releases for a repository such as "owner/name". Empty if there
 * is no repository.
 */
export const releasesOf = (repository: string) =>
  repository && `https://api.github.com/repos/${repository}/releases`;

const DEV = /^v\d+\.\d+\.\d+-dev\.?\d+$/;

/** For each channel the address of its releases, and how to find the newest. */
export const CHANNELS: Record<
  UpdateChannel,
  { path: string; newest: (listed: unknown) => ListedRelease | undefined }
> = {
  stable: { path: '/latest', newest: (listed) => listed as ListedRelease },
  dev: {
    path: '?per_page=30',
    newest: (listed) =>
      (listed as ListedRelease[])
        .filter(({ prerelease, tag_name }) => prerelease && DEV.test(tag_name ?? ''))
        .sort((one, other) => compareSemver(other.tag_name!, one.tag_name!))[0],
  },
};

const isSafe = (url: string) => {
  const { protocol, hostname = '' } = parseUrl(url) ?? {};
  // Requests to this device itself don't need encryption.
  return protocol === 'https:' || ['localhost', '127.0.0.1'].includes(hostname);
};
const isForWatches = (name: string) =>
  /(^|[^\da-z])(wear|watch)([^\da-z]|$)/i.test(name.replace(/\.apk$/i, ''));

/** Whether a phone can download the package, store it under its name, and check its content. */
export const isPackage = ({ name, url, size, digest }: Partial<AndroidPackage>): boolean =>
  /^[\w][\w.+ -]*\.apk$/i.test(name ?? '') &&
  isSafe(url ?? '') &&
  size! > 0 &&
  /^sha256:[\da-f]{64}$/i.test(digest ?? '');

export function releaseOf(listed: ListedRelease): ReleaseInfo {
  const packages = (listed.assets ?? []).map(
    ({ name, browser_download_url, size, digest }) =>
      ({ name, url: browser_download_url, size, digest }) as AndroidPackage,
  );
  return {
    version: listed.tag_name || listed.name || '',
    name: listed.name ?? '',
    notes: listed.body ?? '',
    notesUrl: listed.html_url ?? '',
    publishedAt: listed.published_at ?? '',
    apkAsset: packages.find((one) => isPackage(one) && !isForWatches(one.name)) ?? null,
  };
}

/** Returns the version in a file name such as "app-1.5.0-dev.2.apk", or the empty text. */
export function versionOfFile(name: string): string {
  const version = /-v?(\d+\.\d+\.\d+(?:-[\da-z.-]+)?)\.apk$/i.exec(name)?.[1];
  return version ? `v${version}` : '';
}
