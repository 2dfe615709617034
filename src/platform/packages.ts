import { FileOpener } from '@capacitor-community/file-opener';
import { fileUri, pageUrl } from './files';

/* Checks Android packages, and opens them with the phone's installer. */

/** Returns the SHA-256 checksum of a file. */
export async function digestOf(path: string): Promise<string> {
  const content = await (await fetch(await pageUrl(path))).arrayBuffer();
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', content));
  return Array.from(digest, (byte) => byte.toString(16).padStart(2, '0')).join('');
}

export const openInstaller = async (path: string) =>
  FileOpener.open({
    filePath: await fileUri(path),
    contentType: 'application/vnd.android.package-archive',
  });
