import type { MediaResult, TakePhotoOptions } from '@capacitor/camera';
import { isNative } from './native';

/** Returns the module, not the plugin: `await` would call `then` on the plugin and never resolve. */
const plugin = () => import('@capacitor/camera');

async function fileAt({ webPath, metadata }: MediaResult): Promise<File> {
  const data = await (await fetch(webPath!)).blob();
  const format = metadata?.format.replace(/^jpg$/, 'jpeg') || 'jpeg';
  const type = data.type.startsWith('image/') ? data.type : `image/${format}`;
  return new File([data], `photo.${type.slice(6).replace('jpeg', 'jpg')}`, { type });
}

/** The plugin's codes for a camera or gallery that the person has closed again. */
const CLOSED = ['OS-PLUG-CAMR-0006', 'OS-PLUG-CAMR-0020'];
function noneIfClosed(error: { code?: string }): [] {
  if (CLOSED.includes(error.code ?? '')) return [];
  throw error;
}

async function photograph(options: TakePhotoOptions): Promise<File[]> {
  const { Camera } = await plugin();
  return Camera.takePhoto(options).then(async (photo) => [await fileAt(photo)], noneIfClosed);
}

/**
 * Takes a new picture with the phone's camera. Returns undefined if the person closes it, and rejects
 * if there is no camera or it may not be used.
 */
export const capturePhoto = async (): Promise<File | undefined> =>
  (await photograph({ quality: 92, correctOrientation: true }))[0];

/** Large enough to look at. The camera needs both sides, and keeps the proportions. */
const SMALL = {
  quality: 80,
  targetWidth: 1024,
  targetHeight: 1024,
  correctOrientation: true,
  includeMetadata: true,
};

/** Takes a picture for a small preview. Returns none if the person closes the camera. */
export const takeSmallPhoto = () => photograph(SMALL);

/** Lets the person choose pictures on the phone, and returns them in small. */
export async function pickPhotos(multiple: boolean): Promise<File[]> {
  const options = { ...SMALL, allowMultipleSelection: multiple };
  const { Camera } = await plugin();
  return Camera.chooseFromGallery(options).then(
    ({ results }) => Promise.all(results.map(fileAt)),
    noneIfClosed,
  );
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
