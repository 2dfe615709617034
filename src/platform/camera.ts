import { isNative } from './native';

/** A new picture from the phone's camera. Fails when the person cancels. */
export async function capturePhoto(): Promise<File> {
  const { Camera } = await import('@capacitor/camera');
  const { webPath } = await Camera.takePhoto({ quality: 92, correctOrientation: true });
  const data = await (await fetch(webPath!)).blob();
  return new File([data], 'photo.jpg', { type: data.type || 'image/jpeg' });
}

/** A browser has no camera app: its page shows what the camera sees. */
export const hasCameraApp = isNative;

const openCamera = () =>
  navigator.mediaDevices.getUserMedia({
    video: { facingMode: 'environment', width: { ideal: 1920 }, height: { ideal: 1440 } },
  });

/**
 * Shows what the camera sees for as long as the element is there. A camera that opens later than that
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
