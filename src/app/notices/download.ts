import { translate } from '@/i18n';
import { fileExists } from '@/platform/files';
import { isNative } from '@/platform/native';
import { showSuccess } from './toasts';

/** Returns a name that no file in the phone's downloads has, as browsers choose it: "days (1).csv". */
async function freeName(name: string): Promise<string> {
  const [, stem, ending] = /^(.*?)(\.[^.]*)?$/.exec(name)!;
  let free = name;
  for (let count = 1; await fileExists(`Download/${free}`, 'shared'); count++)
    free = `${stem} (${count})${ending ?? ''}`;
  return free;
}

/** Gives a finished file to the person: as a browser's download, or in the phone's downloads folder. */
export async function downloadBlob(blob: Blob, name: string): Promise<void> {
  if (isNative) {
    const { writeFile } = await import('@/platform/large-files');
    const free = await freeName(name);
    await blob.stream().pipeTo(writeFile(`Download/${free}`, 'shared'));
    return showSuccess(translate('shell.saved_to_downloads', { name: free }));
  }
  const url = URL.createObjectURL(blob);
  const link = Object.assign(document.createElement('a'), { href: url, download: name });
  document.body.append(link);
  link.click();
  link.remove();
  setTimeout(() => URL.revokeObjectURL(url), 1000);
}
