import { portableImage } from '@/domain/item-image';
import { basePath } from './base-path';
import { getLastServerUrl } from './connection';
import { restoreCachedAssetUrl } from './image-map';

const origin = globalThis.location?.origin;

/** The way back from `resolveAssetUrl`: a picture's address as it is stored for every device. */
export const portableAssetUrl = (url: string) =>
  portableImage(url, {
    own: [basePath, origin + basePath, getLastServerUrl() || origin],
    restoreCopy: restoreCachedAssetUrl,
  });
