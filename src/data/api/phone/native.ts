import { dbGetReadings, dbGetWorkouts, dbWipeLocalData } from '@/db';
import type { ZvApi } from '../contract';
import { activity } from './activity';
import { catalogue } from './catalogue';
import { days } from './days';
import { fasts } from './fasts';
import { generic, route, type Paths } from './paths';
import { keepPicture } from './picture';
import type { TellServer } from './tell-server';
import { wellness } from './wellness';

const alone: TellServer = () => {};

const paths: Paths = {
  ...fasts(alone),
  ...wellness,
  async 'DELETE /api/data'() {
    await dbWipeLocalData();
    return { ok: true };
  },
};

/** Answers paths that need a server with nothing, so that screens made for a server stay empty. */
async function notHere<Answer>(method: string, path: string): Promise<Answer> {
  console.warn(`[ZvApiNative] ${method} ${path} — not available in local mode`);
  return {} as Answer;
}
const ask = route(paths, notHere);

/** The backend of a phone alone. All data is in the phone's database, and nothing uses the network. */
export const ZvApiNative = {
  ...catalogue(alone),
  ...days,
  ...activity(alone),
  ...generic(ask),

  getLatestWellness: (metric) =>
    ask('GET', `/api/wellness/latest?metric=${encodeURIComponent(metric)}`),
  getReadings: dbGetReadings,
  getWorkouts: (date) => dbGetWorkouts(date, date),
  uploadImage: keepPicture,
  importData: async (content) => (await import('./import-here')).importHere(content),

  shareFood: async () => ({ ok: true }),
  shareMeal: async () => ({ ok: true }),
  getUsersList: async () => [],
  getAppConfig: async () => ({
    food_sharing_enabled: false,
    session_hours: 0,
    registration_open: false,
  }),
  getSharingStatus: async () => ({ enabled: false }),
} satisfies Omit<ZvApi, 'updateProfile'>;
