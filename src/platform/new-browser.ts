import { deviceStorage } from './browser-storage';
import { isNative } from './native';

let isNew: boolean | undefined;

/**
 * Whether this browser had nothing stored when the page was opened. Then its databases are empty, too, and
 * nobody has to wait until they are made.
 */
export const isNewBrowser = () => (isNew ??= !isNative && !deviceStorage.keys().length);
