import { FileTransfer } from '@capacitor/file-transfer';
import { deleteFile, futureUri, renameFile, type BaseFolder } from './files';

interface DownloadOptions {
  place?: BaseFolder;
  headers?: Record<string, string>;
  /** Called with the part that was downloaded, from 0 to 1. */
  onprogress?: (part: number) => void;
}

/** Downloads a file of any size directly to the phone's disk. Its folder must exist. */
export async function downloadFile(
  url: string,
  path: string,
  { place, headers, onprogress }: DownloadOptions = {},
): Promise<void> {
  const listening =
    onprogress &&
    (await FileTransfer.addListener('progress', ({ url: of, bytes, contentLength }) => {
      if (of === url && contentLength > 0) onprogress(bytes / contentLength);
    }));
  try {
    const uri = await futureUri(path, place);
    await FileTransfer.downloadFile({ url, path: uri, progress: !!onprogress, headers });
  } finally {
    await listening?.remove();
  }
}

/**
 * Downloads a file that other apps or people may find. It appears only when it is complete and
 * `check` hasn't rejected it.
 */
export async function downloadWhole(
  url: string,
  path: string,
  { check, ...manner }: DownloadOptions & { check?: (half: string) => Promise<void> } = {},
): Promise<void> {
  const { place } = manner;
  const half = `${path}.part`;
  try {
    await downloadFile(url, half, manner);
    await check?.(half);
    await renameFile(half, path, place);
  } catch (error) {
    await deleteFile(half, place).catch(() => {});
    throw error;
  }
}
