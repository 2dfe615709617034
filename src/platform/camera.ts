import { now } from './clock';
import { isNative } from './native';

/** A new picture from the phone's camera; null where there is none. Fails when the person cancels. */
export async function capturePhoto(): Promise<File | null> {
  if (!isNative) return null;
  const { Camera, CameraResultType, CameraSource } = await import('@capacitor/camera');
  const { webPath, format = 'jpeg' } = await Camera.getPhoto({
    source: CameraSource.Camera,
    resultType: CameraResultType.Uri,
    quality: 85,
    allowEditing: false,
  });
  const data = await (await fetch(webPath!)).blob();
  return new File([data], `photo_${now().getTime()}.${format}`, { type: `image/${format}` });
}
