import { Share } from '@capacitor/share';

/** Offers a file of the phone to its other apps. */
export const shareFile = (
  url: string,
  said: { title: string; text: string; dialogTitle: string },
) => Share.share({ ...said, url });
