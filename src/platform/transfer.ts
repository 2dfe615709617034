import { FileTransfer } from '@capacitor/file-transfer';
import { deleteFile, futureUri, renameFile, type Place } from './files';

interface Manner {
  place?: Place;
  headers?: Record<string, string>;
  /** Called with the part that has arrived, from 0 to 1. */
  onprogress?: (part: number) => void;
}

/** Fetches a file of any size to the phone's disk, past the page. Its folder must be there. */
export async function downloadFile(
  url: string,
  path: string,
  { place, headers, onprogress }: Manner = {},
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
 * The same for a file that somebody may come upon: it isn't there until it is whole, nor when `check`
 * finds fault with it.
 */
export async function downloadWhole(
  url: string,
  path: string,
  { check, ...manner }: Manner & { check?: (half: string) => Promise<void> } = {},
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
