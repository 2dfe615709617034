import { Share } from '@capacitor/share';

interface Said {
  title: string;
  text: string;
  dialogTitle: string;
}

/** Offers a file to the phone's other apps. */
export const shareFile = (url: string, said: Said) => Share.share({ ...said, url });

export const shareText = (said: Said) => Share.share(said);
