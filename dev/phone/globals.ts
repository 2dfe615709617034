import type { Phone } from './phone';

/**
 * Gives this process what the script in front of the page gives a browser: the shell through which
 * the plugins reach the phone, and its local storage. This has to be called before the plugins are
 * imported.
 */
export function runOn(phone: Phone): void {
  // The plugins' packages look for the shell once, when they load, and keep the object they found.
  const { Capacitor: loaded } = globalThis as { Capacitor?: { PluginHeaders?: unknown } };
  if (loaded && !loaded.PluginHeaders)
    throw new Error('Something that runs on the phone was imported before the phone was there');

  const copy = (options: object = {}) => JSON.parse(JSON.stringify(options));
  let last = 0;
  const shell = {
    PluginHeaders: phone.headers,
    convertFileSrc: (uri: string) => uri,
    nativePromise: (plugin: string, method: string, options?: object) =>
      new Promise((resolve, reject) => {
        const call = { id: String(++last), plugin, method, options: copy(options) };
        phone.call(call, (json) => resolve(JSON.parse(json))).catch(reject);
      }),
    nativeCallback(
      plugin: string,
      method: string,
      options?: object,
      callback?: (data: unknown) => void,
    ) {
      const call = { id: String(++last), plugin, method, options: copy(options) };
      void phone.call(call, (json) => callback?.(JSON.parse(json)));
      return call.id;
    },
  };
  Object.assign(globalThis, { Capacitor: Object.assign(loaded ?? {}, shell), androidBridge: {} });
  Object.defineProperty(globalThis, 'localStorage', {
    configurable: true,
    value: storageOver(phone.localStorage),
  });
}

function storageOver(items: Map<string, string>): Storage {
  return {
    getItem: (key) => items.get(key) ?? null,
    setItem: (key, value) => void items.set(key, String(value)),
    removeItem: (key) => void items.delete(key),
    clear: () => items.clear(),
    key: (index) => [...items.keys()][index] ?? null,
    get length() {
      return items.size;
    },
  };
}
