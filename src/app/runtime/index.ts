export { isNative } from '@/platform/native';
export { getWay, STORED_WAYS, needsNativeSetup, setWay, ways, type Way } from './way';
export {
  apiUrl,
  bootMirrorAuth,
  getAuthToken,
  getLastServerUrl,
  getServerUrl,
  loadAuthToken,
  setAuthToken,
  setServerUrl,
} from './connection';
export { clearSavedToken, readSavedToken, saveTokenForBiometric } from './saved-token';
export { iconUrl, resolveAssetUrl } from './assets';
export { portableAssetUrl } from './portable-asset';
export {
  getImageMap as keptImageCopies,
  keepImageCopies,
  keepImageCopy,
  loadImageMap,
  restoreCachedAssetUrl,
  setImageMap,
  type ImageMap,
} from './image-map';
export { explainConnectError } from './connect-error';
