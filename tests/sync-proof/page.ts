import { isNative } from '@/platform/native';

/*
 * The page with a person in front of it, as one program. Each tab runs it anew, so it has modules of
 * its own.
 */
export { acts, whenSaved } from './person';
export { view } from './view';

/** Does what the app does when it is opened, without its screens. */
export const open = async () =>
  (await (isNative ? import('./phone-app') : import('./web-app'))).open();
