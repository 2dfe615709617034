import { translate, type TextKey } from '@/i18n';
import { ScannerError } from './scanner-error';

export interface Camera {
  id: string;
  label: string;
}
export interface OpenCamera {
  id: string;
  /** All cameras of the device. Browsers give their names only after one of them was allowed. */
  cameras: Camera[];
  stream: MediaStream;
  track: MediaStreamTrack;
}

const BACK = /back|rear|environment/i;

const TROUBLES: Record<string, TextKey> = {
  NotAllowedError: 'barcode_scanner.access_denied',
  SecurityError: 'barcode_scanner.access_denied',
  NotFoundError: 'barcode_scanner.no_camera',
};

/**
 * Opens a browser's camera: the wanted one if it still exists, or else one on the back of the
 * device. It is closed when the signal is aborted, even if that happens before it is open.
 */
export async function openCamera(wanted: string, signal: AbortSignal): Promise<OpenCamera> {
  const devices = navigator.mediaDevices as MediaDevices | undefined;
  if (!isSecureContext) throw new ScannerError({ key: 'common.errors.camera_needs_https' });
  if (!devices) throw new ScannerError({ key: 'barcode_scanner.access_denied' });

  async function open(which: MediaTrackConstraints) {
    const video = { ...which, width: { ideal: 1280 }, height: { ideal: 720 } };
    const stream = await devices!.getUserMedia({ video });
    const close = () => stream.getTracks().forEach((track) => track.stop());
    if (signal.aborted) close();
    signal.throwIfAborted();
    signal.addEventListener('abort', close);
    return { stream, track: stream.getVideoTracks()[0]!, close };
  }

  try {
    let camera = await open(wanted ? { deviceId: wanted } : { facingMode: 'environment' });
    const found = (await devices.enumerateDevices()).filter(({ kind }) => kind === 'videoinput');
    const cameras = found.map(({ deviceId, label }, place) => ({
      id: deviceId,
      label: label || translate('barcode_scanner.camera_n', { n: place + 1 }),
    }));
    const opened = camera.track.getSettings().deviceId ?? '';
    const id =
      cameras.find((one) => one.id === wanted)?.id ??
      cameras.find(({ label }) => BACK.test(label))?.id ??
      opened;
    signal.throwIfAborted();
    if (id !== opened) {
      camera.close();
      camera = await open({ deviceId: { exact: id } });
    }
    return { id, cameras, stream: camera.stream, track: camera.track };
  } catch (error) {
    const key = TROUBLES[(error as Error).name];
    throw key ? new ScannerError({ key }) : error;
  }
}

// The types of TypeScript don't contain the camera's light.
type WithTorch<Of> = Of & { torch?: boolean };

export const hasTorch = (track: MediaStreamTrack): boolean =>
  !!(track.getCapabilities?.() as WithTorch<MediaTrackCapabilities> | undefined)?.torch;

export const switchTorch = (track: MediaStreamTrack, torch: boolean): Promise<void> =>
  track.applyConstraints({ advanced: [{ torch } as WithTorch<MediaTrackConstraintSet>] });
