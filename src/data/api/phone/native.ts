import { dbGetReadings, dbGetWorkouts, dbWipeLocalData } from '@/db';
import type { ZvApi } from '../contract';
import { phoneActivity } from './activity';
import { phoneCatalogue } from './catalogue';
import { phoneDays } from './days';
import { phoneFasts } from './fasts';
import { requestMethods, routeRequests, type Paths } from './paths';
import { keepPicture } from './picture';
import type { TellServer } from './tell-server';
import { phoneWellness } from './wellness';

const alone: TellServer = () => {};

const paths: Paths = {
  ...phoneFasts(alone),
  ...phoneWellness,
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
const ask = routeRequests(paths, notHere);

/** The backend of a phone alone. All data is in the phone's database, and nothing uses the network. */
export const ZvApiNative = {
  ...phoneCatalogue(alone),
  ...phoneDays,
  ...phoneActivity(alone),
  ...requestMethods(ask),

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
