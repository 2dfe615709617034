export { isNative } from '@/platform/native';
export { getNativeMode, needsNativeSetup, setNativeMode, type NativeMode } from './mode';
export {
  apiUrl,
  bootMirrorAuth,
  getAuthToken,
  getServerUrl,
  loadAuthToken,
  setAuthToken,
  setServerUrl,
} from './connection';
export { iconUrl, resolveAssetUrl } from './assets';
export { portableAssetUrl } from './portable-asset';
export {
  keepImageCopy,
  loadImageMap,
  restoreCachedAssetUrl,
  setImageMap,
  type ImageMap,
} from './image-map';
export { explainConnectError } from './connect-error';
