import { CookieJar, type SerializedCookieJar } from 'tough-cookie';
import { JsonFile } from '../json-file';
import { Plugin } from '../plugin';

interface Named {
  url: string;
  key: string;
}

/** The phone's own cookies, for the requests that it makes outside the page. */
export class Cookies extends Plugin {
  readonly name = 'CapacitorCookies';
  readonly #file = new JsonFile<SerializedCookieJar>(this.device.file('cookies.json'));
  readonly #jar = this.#file.has('jar')
    ? CookieJar.deserializeSync(this.#file.get('jar')!)
    : new CookieJar();

  readonly methods = {
    getCookies: ({ url }: { url: string }) =>
      Object.fromEntries(this.#jar.getCookiesSync(url).map(({ key, value }) => [key, value])),
    setCookie: ({ url, key, value, path = '/', expires = '' }: Named & Record<string, string>) =>
      this.keep(url, [`${key}=${value}; Path=${path}; Expires=${expires}`]),
    deleteCookie: ({ url, key }: Named) => this.#delete(url, key),
    clearCookies: ({ url }: { url: string }) => {
      for (const { key } of this.#jar.getCookiesSync(url)) this.#delete(url, key);
    },
    clearAllCookies: () => {
      this.#jar.removeAllCookiesSync();
      this.#save();
    },
  };

  /** Returns the cookies that a request to this address carries. */
  header(url: string): string {
    return this.#jar.getCookieStringSync(url);
  }

  /** Stores the cookies that an answer from this address sets. */
  keep(url: string, cookies: string[]): void {
    for (const cookie of cookies) this.#jar.setCookieSync(cookie, url, { ignoreError: true });
    if (cookies.length) this.#save();
  }

  #delete(url: string, key: string): void {
    this.keep(url, [`${key}=; Path=/; Expires=Thu, 01 Jan 1970 00:00:00 GMT`]);
  }

  #save(): void {
    this.#file.set('jar', this.#jar.toJSON()!);
  }
}
