import { ZvApi } from '@/data/api';
import { fileOf } from '@/platform/data-url';

/** What a record keeps of its picture: an address. One that was just taken is kept as a file. */
export const storePhoto = async (url: string): Promise<string> =>
  url.startsWith('data:') ? ZvApi.uploadImage(fileOf(url, 'photo.jpg')) : url;
