import { Share } from '@capacitor/share';

interface ShareTexts {
  title: string;
  text: string;
  dialogTitle: string;
}

/** Offers a file to the phone's other apps. */
export const shareFile = (url: string, said: ShareTexts) => Share.share({ ...said, url });

export const shareText = (said: ShareTexts) => Share.share(said);
