import { productCode } from '@/domain/product-code';

const service = () => import('@capacitor-mlkit/barcode-scanning');

/** Asks for permission to use the camera. Returns whether it was given. */
export async function requestCamera(): Promise<boolean> {
  const { BarcodeScanner } = await service();
  return (await BarcodeScanner.requestPermissions()).camera === 'granted';
}

/**
 * Resolves when the last scan has switched off the camera, because otherwise its end would stop the
 * next scan.
 */
let off: Promise<void> = Promise.resolve();

/**
 * Scans with the phone's own scanner. The camera's picture is shown behind the page. It stays on
 * until `signal` is aborted, even if that happens before it has started.
 */
export async function scanBarcodes(
  onCode: (code: string) => void,
  signal: AbortSignal,
): Promise<void> {
  const { BarcodeScanner, BarcodeFormat } = await service();
  await off;
  if (signal.aborted) return;
  const { Ean13, Ean8, UpcA, UpcE, Code128, Code39 } = BarcodeFormat;
  const listening = BarcodeScanner.addListener('barcodesScanned', ({ barcodes }) => {
    const found = barcodes.find(({ rawValue }) => rawValue);
    if (found && !signal.aborted) onCode(productCode(found.rawValue!, found.format === UpcE));
  });
  const started = BarcodeScanner.startScan({
    formats: [Ean13, Ean8, UpcA, UpcE, Code128, Code39],
  });
  async function stop() {
    await started.catch(() => {});
    await BarcodeScanner.stopScan().catch(() => {});
    await (await listening).remove();
  }
  signal.addEventListener('abort', () => (off = stop()));
  await started;
}

/** Rejects on a phone without a light. */
export async function switchTorch(on: boolean): Promise<void> {
  const { BarcodeScanner } = await service();
  await (on ? BarcodeScanner.enableTorch() : BarcodeScanner.disableTorch());
}
