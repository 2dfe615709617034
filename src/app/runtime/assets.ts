import { isNative } from '@/platform/native';
import { basePath } from './base-path';
import { getLastServerUrl } from './connection';
import { getImageMap } from './image-map';

/** These files come with the app itself, never from the server that a phone talks to. */
const OWN = /^\/(icons|fonts|templates|vendor)\//;
const FROM_SERVER = /^\/(uploads|api)\//;
const READY = /^(data|file|blob):/;

const origin = globalThis.location?.origin;

/** Returns the address under which a picture or another file can be loaded on this device. */
export function resolveAssetUrl(value: string): string {
  if (!value || READY.test(value) || `${value}/`.startsWith(`${origin}/`)) return value;
  const map = getImageMap();
  if (!isNative)
    return map[value] ?? (OWN.test(value) || FROM_SERVER.test(value) ? basePath + value : value);
  if (OWN.test(value)) return value;

  const server = getLastServerUrl() ?? '';
  const absolute = value.startsWith('http') ? value : server + value;
  return map[value] ?? map[absolute] ?? absolute;
}

/**
 * Returns the address of one of the app's own images. It changes with each version, so an update
 * shows the new image.
 */
export function iconUrl(path: string): string {
  const url = resolveAssetUrl(path);
  if (!url || url.startsWith('data:') || url.includes('?')) return url;
  return `${url}?v=${encodeURIComponent(window.__ZV_VERSION__ ?? 'dev')}`;
}
