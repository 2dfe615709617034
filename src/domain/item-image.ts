/** Where a picture can lie besides its own address, and how that is turned back. */
export interface PicturePlaces {
  /** What stands before "/uploads/" in addresses of the person's own server. */
  own: readonly string[];
  /** The address whose copy on this device the given one is, or null. */
  restoreCopy: (url: string) => string | null;
}

const CACHE = '/image_cache/';
const PROXY = '/api/proxy?url=';
const UPLOAD_NAME = /^\d{10,}-[\da-f]{8,16}\.\w+$/i;

/** A lost copy still names its upload; else nobody can tell whose it was. */
function nameOfCopy(url: string): string {
  const name = url.slice(url.lastIndexOf('/') + 1);
  return UPLOAD_NAME.test(name) ? `/uploads/${name}` : '';
}

/**
 * A picture's address as every device can use it: a path for uploads to the own server, the outside
 * address for all others.
 */
export function portableImage(url: string, { own, restoreCopy }: PicturePlaces): string {
  const address = restoreCopy(url) ?? (url.includes(CACHE) ? nameOfCopy(url) : url);
  if (address.includes(PROXY))
    return new URLSearchParams(address.slice(address.indexOf('?'))).get('url') || address;
  const place = own.find((one) => address.startsWith(`${one}/uploads/`));
  return place === undefined ? address : address.slice(place.length);
}

const ON_PHONE = /[^"\s]*\/uploads\/img_\d{13,}_[\w.]+/g;

/** The pictures in a record that a phone has yet to send: no server knows them by these addresses. */
export const phonePicturesIn = (record: unknown): string[] => [
  ...new Set((JSON.stringify(record) ?? '').match(ON_PHONE)),
];

/** The pictures in a record that its server has, or should have. */
export const uploadsIn = (record: unknown): string[] =>
  (JSON.stringify(record) ?? '').match(/\/uploads\/[\w.-]+/g) ?? [];
