import { settings } from '@/app/settings';
import type { Sentence } from '@/domain/text-key';
import { deviceStorage } from '@/platform/browser-storage';
import { pause } from '@/platform/pause';
import type { Stage } from './Aim.svelte';
import { hasTorch, openCamera, switchTorch, type Camera } from './camera';
import { ENGINES, loadEngine, type EngineName } from './engines';
import { ScannerError } from './scanner-error';

/** These are stored for the device, whoever uses it. */
const ENGINE = 'hv_scanEngine';
const CAMERA = 'hv_scanCamId';

function storedEngine(): EngineName {
  const stored = deviceStorage.read(ENGINE) ?? '';
  return Object.hasOwn(ENGINES, stored) ? (stored as EngineName) : 'zxing';
}

/** A browser's camera and the engine that reads its picture. */
export class BrowserScan {
  stage = $state<Stage>('waiting');
  status = $state.raw<Sentence>({ key: 'barcode_scanner.loading_scanner' });
  cameras = $state.raw<Camera[]>([]);
  cameraId = $state('');
  engine = $state(storedEngine());
  /** Whether the light is on. Undefined if the camera has none. */
  torch = $state<boolean>();
  #end = new AbortController();
  #video?: HTMLVideoElement;
  #track?: MediaStreamTrack;

  constructor(private readonly take: (code: string) => void) {}

  /**
   * Starts scanning. Returns a function that ends it and switches the camera off, even if the
   * camera is still starting.
   */
  start(video: HTMLVideoElement, wait = 0): () => void {
    this.#end.abort();
    this.#end = new AbortController();
    this.#video = video;
    this.torch = undefined;
    void this.#scan(video, this.#end, wait).then((code) => code && this.take(code));
    return () => this.#end.abort();
  }

  /** Starts again after a pause, because cameras need a moment between two starts. */
  restart(): void {
    if (this.#video) this.start(this.#video, 300);
  }

  chooseEngine(name: EngineName): void {
    this.engine = name;
    deviceStorage.write(ENGINE, name);
    this.restart();
  }

  chooseCamera(id: string): void {
    deviceStorage.write(CAMERA, id);
    this.restart();
  }

  async toggleTorch(): Promise<void> {
    const track = this.#track!;
    const next = !this.torch;
    try {
      await switchTorch(track, next);
      if (track === this.#track) this.torch = next;
    } catch {}
  }

  async #scan(video: HTMLVideoElement, end: AbortController, wait: number) {
    const { signal } = end;
    try {
      this.stage = 'waiting';
      this.status = { key: 'barcode_scanner.loading_scanner' };
      await pause(wait);
      signal.throwIfAborted();
      // The engine is loaded while the person is asked for the camera. If that fails, the error is
      // handled below.
      const loading = loadEngine(this.engine);
      loading.catch(() => {});
      const { id, cameras, stream, track } = await openCamera(
        deviceStorage.read(CAMERA) ?? '',
        signal,
      );
      this.cameras = cameras;
      this.cameraId = id;
      deviceStorage.write(CAMERA, id);
      this.#track = track;
      this.status = { key: 'barcode_scanner.starting_camera' };
      video.srcObject = stream;
      await video.play();
      const read = await loading;
      signal.throwIfAborted();
      this.stage = 'looking';
      this.status = { key: 'barcode_scanner.align' };
      const code = await this.#read(video, read, signal);
      this.stage = 'caught';
      return code;
    } catch (error) {
      if (signal.aborted) return undefined;
      end.abort();
      this.stage = 'failed';
      if (!(error instanceof ScannerError)) console.error(`[scanner] ${this.engine}:`, error);
      this.status =
        error instanceof ScannerError ? error.said : { key: 'barcode_scanner.camera_error' };
    }
  }

  /** Returns the first code that is read twice, because a blurred picture can look like another code. */
  async #read(
    video: HTMLVideoElement,
    read: Awaited<ReturnType<typeof loadEngine>>,
    signal: AbortSignal,
  ): Promise<string> {
    const frame = document.createElement('canvas');
    const picture = frame.getContext('2d', { willReadFrequently: true })!;
    const track = this.#track!;
    for (let last = ''; ; await pause(100)) {
      if (track.readyState === 'ended') throw new Error('The camera is gone');
      this.#findTorch(track);
      frame.width = video.videoWidth;
      frame.height = video.videoHeight;
      picture.drawImage(video, 0, 0);
      const code = await read(frame);
      signal.throwIfAborted();
      if (code && code === last) return code;
      last = code || last;
    }
  }

  /**
   * Looks for the light again and again, because browsers report it only some time after the camera
   * has started.
   */
  #findTorch(track: MediaStreamTrack): void {
    if (this.torch !== undefined || !hasTorch(track)) return;
    this.torch = false;
    if (settings.barcodeFlashlight.get()) void this.toggleTorch();
  }
}
