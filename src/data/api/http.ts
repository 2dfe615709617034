/*
 * Carries out the operations of the `ZvApi` contract, except the import, as HTTP requests. They go
 * through `ask`: the five verb functions add the caller's `timeout`, and only the image upload
 * calls `ask` directly. Foods and meals are converted from and to the server's form, days only
 * when they arrive, and most other answers are handed on as they come. No error is caught here, so
 * a failed request rejects for the caller.
 */
import { request } from '@/app/server/request';
import { MINUTE } from '@/domain/lengths-of-time';
import type { ActivityEntry, ActivitySum, CurrentUser } from '@/domain/records';
import {
  dayFromWire,
  foodFromWire,
  foodToWire,
  mealFromWire,
  mealToWire,
  type WireDay,
  type WireFood,
  type WireMeal,
} from '@/domain/wire';
import type { ZvApi } from './contract';
import { loadable, portable } from './pictures';
import { readingsOf } from './readings';

/** Longer than for other requests, because a photo may take a while over a slow line. */
const UPLOAD = MINUTE;

/**
 * The wire form is converted first, and `loadable` then works on the record as screens have it.
 * `sentFood` undoes this in reverse order: `portable` first, then the wire form.
 */
const shownFood = (food: WireFood) => loadable(foodFromWire(food));
const shownMeal = (meal: WireMeal) => loadable(mealFromWire(meal));
const sentFood = (food: Parameters<typeof foodToWire>[0]) => foodToWire(portable(food));
const sentMeal = (meal: Parameters<typeof mealToWire>[0]) => mealToWire(portable(meal));

/**
 * Returns the backend that sends one request for each operation. A request is given up after
 * `timeout` milliseconds.
 */
export function httpApi(timeout?: number, ask = request) {
  // The method is fixed once, while the type of the answer is chosen at each call. That type is
  // only a promise to the compiler; nothing checks the answer at run time.
  const send =
    (method: string) =>
    <Answer>(path: string, body?: unknown) =>
      ask<Answer>(method, path, { body, timeout });
  const get = send('GET');
  const post = send('POST');
  const put = send('PUT');
  const patch = send('PATCH');
  const del = send('DELETE');
  const foods = async (path: string) => (await get<WireFood[]>(path)).map(shownFood);
  const meals = async (path: string) => (await get<WireMeal[]>(path)).map(shownMeal);

  // `satisfies` checks the object against the contract and gives the parameters their types.
  // `importData` is left out, so this object alone is not a whole `ZvApi`.
  return {
    get,
    post,
    put,
    patch,
    del,

    getFoods: () => foods('/api/foods'),
    getGroupFoods: () => foods('/api/foods?group=1'),
    getFood: async (id) => shownFood(await get(`/api/foods/${id}`)),
    createFood: async (food) => shownFood(await post('/api/foods', sentFood(food))),
    updateFood: async (id, food) => shownFood(await put(`/api/foods/${id}`, sentFood(food))),
    deleteFood: (id) => del(`/api/foods/${id}`),
    // The third parameter is named as the server's key, so that the shorthand puts it into the
    // body unchanged.
    shareFood: (id, visibility, user_ids) =>
      patch(`/api/foods/${id}/share`, { visibility, user_ids }),
    copyFood: async (id) => shownFood(await post(`/api/foods/${id}/copy`, {})),
    markFoodUsed: (id, date) => post(`/api/foods/${id}/used`, { date }),

    getMeals: () => meals('/api/meals'),
    // Recipes share the path of meals and are told apart by the query alone. They are therefore
    // also created, changed and deleted through the meal methods.
    getRecipes: () => meals('/api/meals?recipes=1'),
    getGroupMeals: () => meals('/api/meals?group=1'),
    getGroupRecipes: () => meals('/api/meals?recipes=1&group=1'),
    getMeal: async (id) => shownMeal(await get(`/api/meals/${id}`)),
    createMeal: async (meal) => shownMeal(await post('/api/meals', sentMeal(meal))),
    updateMeal: async (id, meal) => shownMeal(await put(`/api/meals/${id}`, sentMeal(meal))),
    deleteMeal: (id) => del(`/api/meals/${id}`),
    shareMeal: (id, visibility, user_ids) =>
      patch(`/api/meals/${id}/share`, { visibility, user_ids }),
    copyMeal: async (id) => shownMeal(await post(`/api/meals/${id}/copy`, {})),
    markMealUsed: (id, date) => post(`/api/meals/${id}/used`, { date }),

    // An answer of null becomes a day with nothing but its date. A request that fails still
    // rejects, so it can't pass for an empty day.
    getDiaryDate: async (date) => dayFromWire((await get(`/api/diary/${date}`)) ?? { date }),
    saveDiaryDate: async (date, day) => dayFromWire(await put(`/api/diary/${date}`, day)),
    getAllDiary: async () => (await get<WireDay[]>('/api/diary')).map(dayFromWire),
    setDiaryCompletion: (date, completed) => put(`/api/diary/${date}/completion`, { completed }),
    setDiaryMealCompletion: (date, slot, completed) =>
      put(`/api/diary/${date}/meal-completion`, { slot, completed }),

    getActivity: (date) => get<ActivityEntry[]>(`/api/activity/${date}`),
    getActivityRange: (from, to) => get<ActivityEntry[]>(`/api/activity?from=${from}&to=${to}`),
    getActivitySum: (date, policy = 'wearable_wins') =>
      get<ActivitySum>(`/api/activity/sum/${date}?policy=${encodeURIComponent(policy)}`),
    createActivity: (entry) => post('/api/activity', entry),
    updateActivity: (id, changes) => put(`/api/activity/${id}`, changes),
    deleteActivity: (id) => del(`/api/activity/${id}`),

    getLatestWellness: (metric) => get(`/api/wellness/latest?metric=${encodeURIComponent(metric)}`),
    getReadings: readingsOf(get),
    getWorkouts: (date) => get(`/api/wellness/fitbit/workouts?date=${date}`),
    getUsersList: () => get('/api/auth/users/list'),
    getAppConfig: () => get('/api/app-config'),
    getSharingStatus: () => get('/api/app-config/sharing'),
    updateProfile: (profile) => put<{ user: CurrentUser }>('/api/auth/profile', profile),
    // `send` would apply the caller's `timeout`, so this calls `ask` itself. `UPLOAD` holds even
    // if the caller chose a longer time.
    async uploadImage(file) {
      const body = new FormData();
      body.append('file', file);
      return (await ask<{ url: string }>('POST', '/api/upload', { body, timeout: UPLOAD })).url;
    },
  } satisfies Omit<ZvApi, 'importData'>;
}
