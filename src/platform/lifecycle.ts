import { App } from '@capacitor/app';

/**
 * Events of the phone's app: it comes back to the front, its back button is pressed, or a link
 * opens it.
 */
export const onResume = (run: () => void) => App.addListener('resume', run);
export const onBackButton = (run: (canGoBack: boolean) => void) =>
  App.addListener('backButton', ({ canGoBack }) => run(canGoBack));
/** Also reports the link that started the app. */
export const onLink = (run: (url: string) => void) =>
  App.addListener('appUrlOpen', ({ url }) => run(url));
export const exitApp = () => App.exitApp();
