/*
 * Drives a barcode scan through the platform's scanner and exposes its progress as reactive state.
 * `start` resets that state and launches `#scan` without waiting for it. The function it returns
 * only aborts the signal, which `#scan` checks after its waits and also hands to the scanner. Each
 * code found goes to the `take` callback from the constructor.
 */
import { settings } from '@/app/settings';
import type { Sentence } from '@/domain/text-key';
import { translate } from '@/i18n';
import { requestCamera, scanBarcodes, switchTorch } from '@/platform/barcode-scanner';
import type { Stage } from './Aim.svelte';

/** A phone's own scanner, which shows its picture behind the page. */
export class PhoneScan {
  stage = $state<Stage>('waiting');
  status = $state.raw<Sentence>({ key: 'barcode_scanner.requesting_camera' });
  torch = $state(false);

  constructor(private readonly take: (code: string) => void) {}

  /**
   * Starts scanning. Returns a function that ends it and switches the camera off, even if the
   * camera is still starting.
   */
  start(): () => void {
    const end = new AbortController();
    this.status = { key: 'barcode_scanner.requesting_camera' };
    this.stage = 'waiting';
    this.torch = false;
    void this.#scan(end);
    return () => end.abort();
  }

  async toggleTorch(): Promise<void> {
    const next = !this.torch;
    try {
      await switchTorch(next);
      // Set only after the switch has worked, so a failure leaves `torch` as it was. The empty
      // catch also keeps a torch error from ending the scan in `#scan`.
      this.torch = next;
    } catch {}
  }

  async #scan(end: AbortController): Promise<void> {
    const { signal } = end;
    try {
      const allowed = await requestCamera();
      if (signal.aborted) return;
      if (!allowed) {
        this.stage = 'failed';
        this.status = { key: 'barcode_scanner.toast.cam_denied' };
        return;
      }
      this.stage = 'looking';
      this.status = { key: 'barcode_scanner.align' };
      await scanBarcodes((code) => {
        this.stage = 'caught';
        this.take(code);
      }, signal);
      // Toggling amounts to switching on, as long as `torch` is still false from `start`.
      if (!signal.aborted && settings.barcodeFlashlight.get()) await this.toggleTorch();
    } catch (error) {
      // Has to come before the abort below, which would make this check true for real failures
      // too.
      if (signal.aborted) return;
      end.abort();
      this.stage = 'failed';
      console.error('[BarcodeScanner] Native scan failed:', error);
      this.status = {
        key: 'barcode_scanner.toast.scan_failed',
        values: {
          error: (error as Error).message || translate('barcode_scanner.toast.unknown_error'),
        },
      };
    }
  }
}
