import { App } from '@capacitor/app';

/** The app on its phone: shown again, its back button, the links that open it. */
export const onResume = (run: () => void) => App.addListener('resume', run);
export const onBackButton = (run: (canGoBack: boolean) => void) =>
  App.addListener('backButton', ({ canGoBack }) => run(canGoBack));
/** Also hears the link that started the app. */
export const onLink = (run: (url: string) => void) =>
  App.addListener('appUrlOpen', ({ url }) => run(url));
export const exitApp = () => App.exitApp();
