import type { PluginCall } from './bridge';
import { Device } from './device';
import { Plugin } from './plugin';
import { App } from './plugins/app';
import { BarcodeScanner } from './plugins/barcode-scanner';
import { BiometricAuth } from './plugins/biometric-auth';
import { Browser } from './plugins/browser';
import { Camera } from './plugins/camera';
import { Cookies } from './plugins/cookies';
import { Filesystem } from './plugins/filesystem';
import { Haptics } from './plugins/haptics';
import { HealthConnect } from './plugins/health-connect';
import { Http } from './plugins/http';
import { FileOpener, FileTransfer } from './plugins/packages';
import { LocalNotifications } from './plugins/local-notifications';
import { Network } from './plugins/network';
import { SecureStorage } from './plugins/secure-storage';
import { Share } from './plugins/share';
import { SpeechRecognition } from './plugins/speech-recognition';
import { Sqlite } from './plugins/sqlite';
import { SystemBars } from './plugins/system-bars';

/** In bytes. A phone can't pass a larger answer from a plugin to the page. */
const LARGEST_ANSWER = 8 * 1024 * 1024;

/**
 * A phone that is switched on. Everything on it is in its folder, so two folders are two phones.
 */
export class Phone extends Device {
  readonly app = new App(this);
  readonly barcodeScanner = new BarcodeScanner(this);
  readonly biometrics = new BiometricAuth(this);
  readonly browser = new Browser(this);
  readonly camera = new Camera(this);
  readonly cookies = new Cookies(this);
  readonly filesystem = new Filesystem(this);
  readonly fileOpener = new FileOpener(this);
  readonly fileTransfer = new FileTransfer(this);
  readonly healthConnect = new HealthConnect(this);
  readonly haptics = new Haptics(this);
  readonly http = new Http(this, this.cookies);
  readonly network = new Network(this);
  readonly notifications = new LocalNotifications(this);
  readonly secureStorage = new SecureStorage(this);
  readonly share = new Share(this);
  readonly speech = new SpeechRecognition(this);
  readonly sqlite = new Sqlite(this);
  readonly systemBars = new SystemBars(this);

  /** The names of plugins that this phone's app was built without. */
  readonly missing = new Set<string>();

  get plugins(): Plugin[] {
    return Object.values(this).filter(
      (each) => each instanceof Plugin && !this.missing.has(each.name),
    );
  }

  /** The plugins and their methods, which the page has to know before it can call them. */
  get headers() {
    return this.plugins.map(({ name, methods }) => ({
      name,
      methods: [
        { name: 'addListener', rtype: 'callback' },
        { name: 'removeListener' },
        ...Object.keys(methods).map((method) => ({ name: method, rtype: 'promise' })),
      ],
    }));
  }

  /**
   * Calls a plugin's method. `answer` gets the result as JSON, and later the events, if the call
   * has added a listener.
   */
  async call(
    { id, plugin: name, method, options = {} }: PluginCall,
    answer: (json: string) => void,
  ): Promise<void> {
    const plugin = this.plugins.find((each) => each.name === name);
    if (method === 'addListener') plugin?.listen(String(options.eventName), id, answer);
    else if (method === 'removeListener') plugin?.unlisten(String(options.callbackId));
    else if (!plugin || !Object.hasOwn(plugin.methods, method))
      throw new Error(`"${name}.${method}()" is not implemented on android`);
    else {
      const json = JSON.stringify((await plugin.methods[method]!(options as never)) ?? null);
      if (json.length > LARGEST_ANSWER)
        throw new Error(`"${name}.${method}()": ${json.length} bytes are too much for one answer`);
      answer(json);
    }
  }

  /** Called when the page is gone. Its listeners are gone, too. */
  pageLeft(): void {
    for (const plugin of this.plugins) plugin.forgetListeners();
  }

  close(): void {
    for (const plugin of this.plugins) plugin.close();
  }
}
