import { isNative } from '@/platform/native';
import { basePath } from './base-path';
import { getLastServerUrl } from './connection';
import { getImageMap } from './image-map';

/** Served by the app itself, never by the server that a phone talks to. */
const OWN = /^\/(icons|fonts|templates|vendor)\//;
const FROM_SERVER = /^\/(uploads|api)\//;
const READY = /^(data|file|blob):/;

const origin = globalThis.location?.origin;

/** The address under which a picture or another asset can be loaded here and now. */
export function resolveAssetUrl(value: string): string {
  if (!value || READY.test(value) || `${value}/`.startsWith(`${origin}/`)) return value;
  if (!isNative) return OWN.test(value) || FROM_SERVER.test(value) ? basePath + value : value;
  if (OWN.test(value)) return value;

  const server = getLastServerUrl() ?? '';
  const absolute = value.startsWith('http') ? value : server + value;
  const map = getImageMap();
  return map[value] ?? map[absolute] ?? absolute;
}

/** An image of the app's own, asked for anew after every update. */
export function iconUrl(path: string): string {
  const url = resolveAssetUrl(path);
  if (!url || url.startsWith('data:') || url.includes('?')) return url;
  return `${url}?v=${encodeURIComponent(window.__ZV_VERSION__ ?? 'dev')}`;
}
