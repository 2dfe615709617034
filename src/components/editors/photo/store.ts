import { ZvApi } from '@/data/api';
import { fileOf } from '@/platform/data-url';

/**
 * Returns the address of a picture, because records don't contain pictures. A new picture is stored
 * first.
 */
export const storePhoto = async (url: string): Promise<string> =>
  url.startsWith('data:') ? ZvApi.uploadImage(fileOf(url, 'photo.jpg')) : url;
