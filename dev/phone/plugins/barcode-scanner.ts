import { Plugin } from '../plugin';

type Answer = 'granted' | 'denied';

/** The phone's barcode scanner. Its camera sees what a test shows it, and only while it is on. */
export class BarcodeScanner extends Plugin {
  readonly name = 'BarcodeScanner';
  /** The person's answer when they are asked, at once or later. */
  permission: Answer | Promise<Answer> = 'granted';
  /** Whether the camera is on. */
  scanning = false;
  torch = false;

  readonly methods = {
    requestPermissions: async () => ({ camera: await this.permission }),
    startScan: async () => {
      if ((await this.permission) === 'denied') throw new Error('User denied access to camera.');
      this.scanning = true;
    },
    stopScan: () => {
      this.scanning = this.torch = false;
    },
    enableTorch: () => this.#light(true),
    disableTorch: () => this.#light(false),
  };

  /** Holds a packet with this code in front of the camera. */
  show(rawValue: string, format = 'EAN_13'): void {
    if (!this.scanning) throw new Error('The camera is off');
    const barcode = { rawValue, displayValue: rawValue, format, valueType: 'PRODUCT' };
    this.emit('barcodesScanned', { barcodes: [barcode] });
  }

  #light(on: boolean): void {
    if (!this.scanning) throw new Error('The camera is off');
    this.torch = on;
  }
}
