import { FileOpener } from '@capacitor-community/file-opener';
import { FileTransfer } from '@capacitor/file-transfer';
import { Directory, Filesystem } from '@capacitor/filesystem';
import { fileUri, pageUrl } from './files';

/* Android packages: fetched, looked into, and handed to the phone's installer. */

/** Fetches a file into the app's own folder. */
export async function downloadTo(
  path: string,
  url: string,
  agent: string,
  onprogress: (part: number) => void,
): Promise<void> {
  const listening = await FileTransfer.addListener('progress', ({ bytes, contentLength }) => {
    if (contentLength > 0) onprogress(bytes / contentLength);
  });
  try {
    const { uri } = await Filesystem.getUri({ path, directory: Directory.Data });
    const headers = { 'User-Agent': agent };
    await FileTransfer.downloadFile({ url, path: uri, progress: true, headers });
  } finally {
    await listening.remove();
  }
}

/** SHA-256 of what is in a file. */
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
