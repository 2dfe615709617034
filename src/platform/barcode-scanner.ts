import { productCode } from '@/domain/product-code';

const service = () => import('@capacitor-mlkit/barcode-scanning');

/** Asks for permission to use the camera. Returns whether it was given. */
export async function requestCamera(): Promise<boolean> {
  const { BarcodeScanner } = await service();
  return (await BarcodeScanner.requestPermissions()).camera === 'granted';
}

/** The camera of the last scan is off: its end must not stop the next one. */
let off: Promise<void> = Promise.resolve();

/**
 * The phone's own scanner: its camera shows behind the page and stays on until the signal, also when
 * that comes before it has started.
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

/** Fails on a phone without a light. */
export async function switchTorch(on: boolean): Promise<void> {
  const { BarcodeScanner } = await service();
  await (on ? BarcodeScanner.enableTorch() : BarcodeScanner.disableTorch());
}
