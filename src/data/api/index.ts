import { getServerUrl, isNative } from '@/app/runtime';
import { explain, isDeviceFull } from '@/app/server/explain';
import { createOfflineApi } from '@/data/offline';
import type { ZvApi as Contract } from './contract';
import { httpApi } from './http';

export type { Acknowledgement, ShareUser } from './contract';

interface Backend {
  name: string;
  /** Loaded on demand, so that a browser never fetches the code of the phone's database. */
  open(): Partial<Contract> | Promise<Partial<Contract>>;
}
const ZvApiHttp = {
  ...createOfflineApi((ask) => httpApi(undefined, ask)),
  importData: async (content) => (await import('./online')).importOnline(content),
} satisfies Contract;
const web: Backend = { name: 'HTTP', open: () => ZvApiHttp };
const alone: Backend = {
  name: 'Native',
  open: async () => (await import('./phone/native')).ZvApiNative,
};
const cached: Backend = {
  name: 'Cached',
  open: async () => (await import('./phone/cached')).ZvApiCached,
};

/** Chosen again on every access, so that connecting a phone to a server takes effect at once. */
const backend = () => (!isNative ? web : getServerUrl() ? cached : alone);

/** Loads the backend's code while the app still starts. */
export const fetchBackend = async () => void (await backend().open());

const NOT_MEMBERS = new Set<string | symbol>(['then', 'toJSON']);

export const ZvApi = new Proxy({} as Contract, {
  get(_, key) {
    if (typeof key === 'symbol' || NOT_MEMBERS.has(key)) return undefined;
    const { name, open } = backend();
    return async (...values: unknown[]) => {
      const members = await open();
      const member = members[key as keyof Contract];
      if (member)
        try {
          return await Reflect.apply(member, members, values);
        } catch (error) {
          // Screens show the message of an error, and the message of a full device is technical.
          throw isDeviceFull(error) ? new Error(explain(error), { cause: error }) : error;
        }
      const message = `[ZvApi] '${key}' is not implemented in ${name} mode`;
      console.warn(message);
      throw new Error(message);
    };
  },
});
