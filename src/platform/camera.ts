import type { MediaResult } from '@capacitor/camera';
import { isNative } from './native';

/** Returns the module, not the plugin: `await` would call `then` on the plugin and never resolve. */
const plugin = () => import('@capacitor/camera');

async function fileAt({ webPath, metadata }: MediaResult): Promise<File> {
  const data = await (await fetch(webPath!)).blob();
  const format = metadata?.format.replace(/^jpg$/, 'jpeg') || 'jpeg';
  const type = data.type.startsWith('image/') ? data.type : `image/${format}`;
  return new File([data], `photo.${type.slice(6).replace('jpeg', 'jpg')}`, { type });
}

/** Takes a new picture with the phone's camera. Rejects if the person cancels. */
export const capturePhoto = async (): Promise<File> =>
  fileAt(await (await plugin()).Camera.takePhoto({ quality: 92, correctOrientation: true }));

/** Large enough to look at. The camera needs both sides, and keeps the proportions. */
const SMALL = {
  quality: 80,
  targetWidth: 1024,
  targetHeight: 1024,
  correctOrientation: true,
  includeMetadata: true,
};

/** Takes a picture for a small preview. */
export const takeSmallPhoto = async (): Promise<File> =>
  fileAt(await (await plugin()).Camera.takePhoto(SMALL));

/** Lets the person choose pictures on the phone, and returns them in small. Rejects if they cancel. */
export async function pickPhotos(multiple: boolean): Promise<File[]> {
  const options = { ...SMALL, allowMultipleSelection: multiple };
  const { results } = await (await plugin()).Camera.chooseFromGallery(options);
  return Promise.all(results.map(fileAt));
}

/** A browser can't open a camera app, so the page shows the camera's picture itself. */
export const hasCameraApp = isNative;

const openCamera = () =>
  navigator.mediaDevices.getUserMedia({
    video: { facingMode: 'environment', width: { ideal: 1920 }, height: { ideal: 1440 } },
  });

/**
 * Shows the camera's picture for as long as the element exists. If the camera starts too late, it
 * is switched off again.
 */
export const showCamera = (onfail: () => void) => (video: HTMLVideoElement) => {
  let isGone = false;
  let seen: MediaStream | undefined;
  const end = () => seen?.getTracks().forEach((track) => track.stop());
  const opening = async () => {
    seen = await openCamera();
    if (isGone) return end();
    video.srcObject = seen;
    await video.play();
  };
  opening().catch(() => isGone || onfail());
  return () => {
    isGone = true;
    end();
  };
};
