import { translate } from '@/i18n';
import { isNative } from '@/platform/native';
import { showSuccess } from './toasts';

/** Gives a finished file to the person: as a browser's download, or in the phone's downloads folder. */
export async function downloadBlob(blob: Blob, name: string): Promise<void> {
  if (isNative) {
    const { writeFile } = await import('@/platform/large-files');
    await blob.stream().pipeTo(writeFile(`Download/${name}`, 'shared'));
    return showSuccess(translate('shell.saved_to_downloads', { name }));
  }
  const url = URL.createObjectURL(blob);
  const link = Object.assign(document.createElement('a'), { href: url, download: name });
  document.body.append(link);
  link.click();
  link.remove();
  setTimeout(() => URL.revokeObjectURL(url), 1000);
}
