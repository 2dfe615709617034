import { resolveAssetUrl } from '@/app/runtime';
import { productCode } from '@/domain/product-code';
import { ScannerError } from './scanner-error';

/** Reads the barcode in a picture. Returns nothing if there is none. */
export type Engine = (frame: HTMLCanvasElement) => Promise<string | undefined>;

declare global {
  interface Window {
    ZXingWASM?: typeof import('zxing-wasm/reader');
    __Html5QrcodeLibrary__?: typeof import('html5-qrcode');
    Quagga?: typeof import('@ericblade/quagga2').default;
  }
}

/**
 * The libraries that can read barcodes: the name of each, the variable that its script creates, and
 * how to start it. They only look for the barcodes of products, because packets also have QR codes
 * with advertising.
 */
export const ENGINES = {
  zxing: {
    label: 'ZXing',
    leaves: 'ZXingWASM',
    async start(): Promise<Engine> {
      const library = window.ZXingWASM!;
      await library.prepareZXingModule({
        overrides: { locateFile: (name: string) => resolveAssetUrl(`/vendor/${name}`) },
        fireImmediately: true,
      });
      return async (frame) => {
        const pixels = frame.getContext('2d')!.getImageData(0, 0, frame.width, frame.height);
        const [found] = await library.readBarcodes(pixels, {
          formats: ['EAN13', 'EAN8', 'UPCA', 'UPCE', 'Code128', 'Code39'],
          maxNumberOfSymbols: 1,
        });
        return found && productCode(found.text);
      };
    },
  },
  'html5-qrcode': {
    label: 'Html5-QRCode',
    leaves: '__Html5QrcodeLibrary__',
    async start(): Promise<Engine> {
      const { Html5Qrcode, Html5QrcodeSupportedFormats: formats } = window.__Html5QrcodeLibrary__!;
      // The library needs an element in the page to start, but not to read a picture.
      const place = document.createElement('div');
      place.id = 'html5-qrcode';
      document.body.append(place);
      const { EAN_13, EAN_8, UPC_A, UPC_E, CODE_128, CODE_39 } = formats;
      const reader = new Html5Qrcode(place.id, {
        formatsToSupport: [EAN_13, EAN_8, UPC_A, UPC_E, CODE_128, CODE_39],
        verbose: false,
      });
      place.remove();
      const decoder = reader['qrcode'] as {
        decodeAsync(
          frame: HTMLCanvasElement,
        ): Promise<{ text: string; format?: { format: number } }>;
      };
      return async (frame) => {
        // The library rejects when there is no barcode in the picture.
        const found = await decoder.decodeAsync(frame).catch(() => undefined);
        return found && productCode(found.text, found.format?.format === UPC_E);
      };
    },
  },
  quagga2: {
    label: 'Quagga2',
    leaves: 'Quagga',
    async start(): Promise<Engine> {
      const library = window.Quagga!;
      return async (frame) => {
        const found = await library.decodeSingle({
          src: frame.toDataURL('image/jpeg'),
          locate: true,
          numOfWorkers: 0,
          // `ean_reader` also reads UPC-A.
          decoder: {
            readers: [
              'ean_reader',
              'ean_8_reader',
              'upc_e_reader',
              'code_128_reader',
              'code_39_reader',
            ],
          },
        });
        const { code, format } = found?.codeResult ?? {};
        return code ? productCode(code, format === 'upc_e') : undefined;
      };
    },
  },
} as const satisfies Record<
  string,
  { label: string; leaves: keyof Window; start: () => Promise<Engine> }
>;
export type EngineName = keyof typeof ENGINES;

const loaded: Partial<Record<EngineName, Promise<Engine>>> = {};

/** Loads an engine when it is used for the first time. If that fails, the next call tries again. */
export function loadEngine(name: EngineName): Promise<Engine> {
  const engine = (loaded[name] ??= fetchEngine(name));
  engine.catch(() => delete loaded[name]);
  return engine;
}

async function fetchEngine(name: EngineName): Promise<Engine> {
  const { label, leaves, start } = ENGINES[name];
  try {
    await runScript(resolveAssetUrl(`/vendor/${name}.js`));
    if (!window[leaves])
      throw new ScannerError({
        key: 'barcode_scanner.library_missing',
        values: { library: label },
      });
    return await start();
  } catch (error) {
    console.warn('[scanner]', (error as Error).message);
    throw error instanceof ScannerError
      ? error
      : new ScannerError({ key: 'barcode_scanner.libraries_failed' });
  }
}

/**
 * Loads a script. It can't be a module, because browsers never load a module again if it has failed
 * once.
 */
const runScript = (address: string) =>
  new Promise<void>((resolve, reject) => {
    const script = document.createElement('script');
    script.src = address;
    script.onload = () => resolve();
    script.onerror = () => reject(new Error(`Failed to load ${address}`));
    document.head.append(script);
    script.remove();
  });
