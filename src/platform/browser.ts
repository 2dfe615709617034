import { Browser } from '@capacitor/browser';

/** A page of somebody else's, in a browser over the app: where a provider asks for its password. */
export const openBrowser = (url: string) => Browser.open({ url, presentationStyle: 'popover' });
export const closeBrowser = () => Browser.close().catch(() => {});
