import { portableAssetUrl, resolveAssetUrl } from '@/app/runtime';

type Pictured = { imgUrl?: string | null };
const withUrl =
  (convert: (url: string) => string) =>
  <Shown extends Pictured>(record: Shown): Shown =>
    record.imgUrl ? { ...record, imgUrl: convert(record.imgUrl) } : record;

/**
 * Sets the picture's address of a food or meal to one that can be shown on this device. It is
 * stored in a form that every device can use.
 */
export const loadable = withUrl(resolveAssetUrl);
const portableRecord = withUrl(portableAssetUrl);

export const portable = <Item extends Pictured & { items?: Pictured[] }>(record: Item): Item => ({
  ...portableRecord(record),
  ...(record.items && { items: record.items.map(portableRecord) }),
});
