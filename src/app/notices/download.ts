import { writeBase64 } from '@/platform/files';
import { isNative } from '@/platform/native';
import { showSuccess } from './toasts';

const base64 = (blob: Blob) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result).split(',')[1] ?? '');
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(blob);
  });

/** Hands a finished file to the person: as a browser does it, or into the phone's downloads. */
export async function downloadBlob(blob: Blob, name: string): Promise<void> {
  if (isNative) {
    await writeBase64(`Download/${name}`, await base64(blob), 'shared');
    return showSuccess(`Saved to Downloads/${name}`);
  }
  const url = URL.createObjectURL(blob);
  const link = Object.assign(document.createElement('a'), { href: url, download: name });
  document.body.append(link);
  link.click();
  link.remove();
  setTimeout(() => URL.revokeObjectURL(url), 1000);
}
