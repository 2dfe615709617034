/** How to convert the addresses of pictures that are shown on this device. */
export interface PicturePlaces {
  /** The beginnings of addresses on the person's own server, before "/uploads/". */
  own: readonly string[];
  /** Returns the original address of a copy on this device, or null. */
  restoreCopy: (url: string) => string | null;
}

const CACHE = '/image_cache/';
const PROXY = '/api/proxy?url=';
const UPLOAD_NAME = /^\d{10,}-[\da-f]{8,16}\.\w+$/i;

/**
 * Returns the address of an upload, given its lost copy. Pictures from elsewhere can't be found
 * again.
 */
function nameOfCopy(url: string): string {
  const name = url.slice(url.lastIndexOf('/') + 1);
  return UPLOAD_NAME.test(name) ? `/uploads/${name}` : '';
}

/**
 * Returns the address of a picture that every device can use: a path if it is on the person's own
 * server, or else its whole address.
 */
export function portableImage(url: string, { own, restoreCopy }: PicturePlaces): string {
  // A photo that waits in a browser has its address at the end.
  const waiting = /^blob:[^#]*#(.+)/.exec(url)?.[1];
  const address = waiting ?? restoreCopy(url) ?? (url.includes(CACHE) ? nameOfCopy(url) : url);
  if (address.includes(PROXY))
    return new URLSearchParams(address.slice(address.indexOf('?'))).get('url') || address;
  const place = own.find((one) => address.startsWith(`${one}/uploads/`));
  return place === undefined ? address : address.slice(place.length);
}

/** Looks only where an address may begin. Elsewhere a long text without spaces would take minutes. */
const ON_PHONE = /(?<=["\s])[^"\s]*\/uploads\/img_\d{13,}_[\w.]+/g;

/** Returns the pictures in a record that a phone hasn't uploaded yet. */
export const phonePicturesIn = (record: unknown): string[] => [
  ...new Set((JSON.stringify(record) ?? '').match(ON_PHONE)),
];

/** Returns the pictures in a record that its server has, or should have. */
export const uploadsIn = (record: unknown): string[] =>
  (JSON.stringify(record) ?? '').match(/\/uploads\/[\w.-]+/g) ?? [];
