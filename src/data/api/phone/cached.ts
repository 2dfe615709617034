import { request } from '@/app/server/request';
import { sameSession } from '@/app/session';
import { flushCompletionOps, schedulePush, sendPicture } from '@/data/sync';
import {
  dbFindLocalId,
  dbGetFood,
  dbGetMeal,
  dbGetReadings,
  dbGetWorkouts,
  dbSaveDiaryDate,
  dbSetDiaryCompletion,
  dbSetMealCompletion,
  dbUpsertFromServer,
} from '@/db';
import { localId, type LocalId, type RowId, type ServerId } from '@/domain/ids';
import type { WireFood, WireMeal } from '@/domain/wire';
import { translate } from '@/i18n';
import type { ZvApi } from '../contract';
import { httpApi } from '../http';
import { phoneActivity } from './activity';
import { phoneCatalogue } from './catalogue';
import { clearData } from './clear-data';
import { phoneDays, shownDay } from './days';
import { phoneFasts } from './fasts';
import { requestMethods, routeRequests, type Ask } from './paths';
import { keepPicture } from './picture';
import { askServer, BRIEF, tellDay, tellServer } from './server';
import { phoneWellness } from './wellness';

const server = httpApi(BRIEF);
const foodsAndMeals = phoneCatalogue(tellServer);

/**
 * Asks the server. If it doesn't answer, questions about measurements are answered from the phone's
 * database.
 */
const askBoth: Ask = (method, path, body) =>
  askServer<never>(method, path, body).catch((error) =>
    routeRequests(phoneWellness, () => Promise.reject(error))(method, path, body),
  );
const ask = routeRequests({ ...phoneFasts(tellServer), 'DELETE /api/data': clearData }, askBoth);

const queued = { queued: true };
const sendMarks = () => void flushCompletionOps().catch(() => schedulePush());

/**
 * Copies a shared record on the server, and stores the copy here at once, without waiting for the
 * next sync.
 */
async function copyHere(table: 'foods' | 'meals', id: ServerId): Promise<LocalId> {
  const current = sameSession();
  const copy = await request<WireFood & WireMeal>('POST', `/api/${table}/${id}/copy`, { body: {} });
  await dbUpsertFromServer(table, [copy], current);
  return (await dbFindLocalId(table, copy.id as ServerId))!;
}

/** Returns the server's id of a record, because only records that the server knows can be shared. */
async function idThere(get: typeof dbGetFood | typeof dbGetMeal, id: RowId): Promise<ServerId> {
  const row = await get(localId(id));
  if (!row?.server_id) throw new Error(translate('errors.needs_connection'));
  return row.server_id;
}

/**
 * The backend of a phone with a server. It uses the phone's database, and the server is told of
 * changes afterwards.
 */
export const ZvApiCached = {
  ...foodsAndMeals,
  ...phoneDays,
  ...phoneActivity(tellServer),
  ...requestMethods(ask),

  async saveDiaryDate(date, day) {
    const saved = await dbSaveDiaryDate(date, day);
    tellDay(saved, day);
    return shownDay(saved);
  },
  async setDiaryCompletion(date, completed) {
    const completed_at = await dbSetDiaryCompletion(date, completed, queued);
    sendMarks();
    return { completed_at };
  },
  async setDiaryMealCompletion(date, slot, completed) {
    const completed_meals = await dbSetMealCompletion(date, slot, completed, queued);
    sendMarks();
    return { completed_meals };
  },
  getLatestWellness: (metric) =>
    ask('GET', `/api/wellness/latest?metric=${encodeURIComponent(metric)}`),
  getReadings: dbGetReadings,
  getWorkouts: (date) => dbGetWorkouts(date, date),

  copyFood: async (id) => (await foodsAndMeals.getFood(await copyHere('foods', id)))!,
  copyMeal: async (id) => (await foodsAndMeals.getMeal(await copyHere('meals', id)))!,
  shareFood: async (id, ...rest) => server.shareFood(await idThere(dbGetFood, id), ...rest),
  shareMeal: async (id, ...rest) => server.shareMeal(await idThere(dbGetMeal, id), ...rest),
  async updateProfile(profile) {
    const { avatar_url } = profile;
    const sent = avatar_url && { avatar_url: await sendPicture(avatar_url) };
    return ask('PUT', '/api/auth/profile', { ...profile, ...sent });
  },
  uploadImage: keepPicture,
  importData: async (content) => (await import('./import-there')).importThere(content),

  // Without the server nothing of what others share can be shown.
  getGroupFoods: () => server.getGroupFoods().catch(() => []),
  getGroupMeals: () => server.getGroupMeals().catch(() => []),
  getGroupRecipes: () => server.getGroupRecipes().catch(() => []),
  getUsersList: () => server.getUsersList().catch(() => []),
  getAppConfig: () => server.getAppConfig().catch(() => ({ food_sharing_enabled: false })),
  getSharingStatus: () => server.getSharingStatus().catch(() => ({ enabled: false })),
} satisfies ZvApi;
