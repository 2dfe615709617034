import { Browser } from '@capacitor/browser';

/** Opens another website in a browser above the app, for example a provider's sign-in page. */
export const openBrowser = (url: string) => Browser.open({ url, presentationStyle: 'popover' });
export const closeBrowser = () => Browser.close().catch(() => {});
