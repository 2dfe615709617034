import { translate } from '@/i18n';

/** Returns a file as text that can be shown and stored. */
export const dataUrlOf = (file: Blob) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () =>
      reject(new Error(translate('errors.photo_unreadable'), { cause: reader.error }));
    reader.readAsDataURL(file);
  });

/** Turns a data URL into a file. */
export function fileOf(dataUrl: string, name?: string): File {
  const [head = '', base64 = ''] = dataUrl.split(',');
  const type = /image\/[\w+-]+/.exec(head)?.[0] ?? 'image/jpeg';
  const bytes = Uint8Array.from(atob(base64), (sign) => sign.charCodeAt(0));
  return new File([bytes], name ?? type.replace('/', '.'), { type });
}
