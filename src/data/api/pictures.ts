import { portableAssetUrl, resolveAssetUrl } from '@/app/runtime';

type Pictured = { imgUrl?: string | null };
const withUrl =
  (convert: (url: string) => string) =>
  <Shown extends Pictured>(record: Shown): Shown =>
    record.imgUrl ? { ...record, imgUrl: convert(record.imgUrl) } : record;

/** Foods and meals have a picture that can be shown here; it is kept as every device can use it. */
export const loadable = withUrl(resolveAssetUrl);
const portableRecord = withUrl(portableAssetUrl);

export const portable = <Kept extends Pictured & { items?: Pictured[] }>(record: Kept): Kept => ({
  ...portableRecord(record),
  ...(record.items && { items: record.items.map(portableRecord) }),
});
