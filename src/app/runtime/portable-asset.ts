import { portableImage } from '@/domain/item-image';
import { basePath } from './base-path';
import { getLastServerUrl } from './connection';
import { restoreCachedAssetUrl } from './image-map';

const origin = globalThis.location?.origin;

/**
 * The reverse of `resolveAssetUrl`: returns the address of a picture as it is stored, valid on
 * every device.
 */
export const portableAssetUrl = (url: string) =>
  portableImage(url, {
    own: [basePath, origin + basePath, getLastServerUrl() || origin],
    restoreCopy: restoreCachedAssetUrl,
  });
