import { get } from 'svelte/store';
import { settings } from '@/app/settings';
import { ZvApi } from '@/data/api';
import { queuedSettings } from '@/data/offline';
import { addDiaryItem, changeDay, removeDiaryItem, updateDiaryItem } from '@/day';
import { currentDate, currentEntry, loadEntry } from '@/day';
import {
  changeWaterLog,
  removeWaterLog,
  saveBodyStats,
  setDayCompletion,
  setMealCompletion,
} from '@/day';
import { addWater, setNote, wholeDay } from '@/domain/day';
import { MINUTE } from '@/domain/lengths-of-time';
import type { DateKey, DiaryDay, DiaryItem, Fast } from '@/domain/records';
import { isNative } from '@/platform/native';
import { pause } from '@/platform/pause';
import { newUuid } from '@/platform/random';
import { when } from '@/platform/when';
import { TOO_LATE } from './ledger';

/** What a thing shows: a text that nobody writes twice, yes or no, or null if there is nothing. */
export type Version = string | boolean | null;

/** What a person did to a thing, which has the same name on every device. */
export interface Action {
  thing: string;
  /** What the person saw before. */
  before: Version;
  after: Version;
  /** The person was told that it failed without a connection, but the server may have done it. */
  unsure?: boolean;
}

export interface Asked {
  date: DateKey;
  /** A number that no other action gets. */
  version: number;
  /** This number chooses one of the things that are there. */
  pick: number;
  /** The place of the tab in which it's done, if a browser has several. */
  tab?: number;
}
type Act = (asked: Asked) => Promise<Action | undefined>;

const isUnsure = (action: Promise<unknown>) =>
  action.then(
    () => false,
    (error: { offline?: boolean }) => {
      if (!error.offline) throw error;
      return true;
    },
  );

const one = <Row>(rows: Row[], pick: number) => rows[pick % rows.length];
const text = (version: number) => `version ${version}`;

/** The portion with which everything is logged. */
const PORTION = 100;
/** Returns the portion of an entry, or null if nobody has corrected it. */
export const portionOf = ({ portion }: DiaryItem) =>
  !portion || portion === PORTION ? null : String(portion);

const saving = new Set<Promise<unknown>>();
/** Resolves when everything that the person did to days is saved, or has failed. */
export const whenSaved = () => Promise.allSettled(saving);

/** More milliseconds than anything takes. */
const LONG = 600_000;

/** Returns the day as its person sees it. In a browser it is opened in the diary. */
async function look(date: DateKey, pick = 0): Promise<DiaryDay | null> {
  if (isNative) return wholeDay(date, await ZvApi.getDiaryDate(date));
  const isOpen = get(currentDate) === date && get(currentEntry);
  // Now and then they come back from another screen.
  if (!isOpen || pick % 4 === 0) {
    const opened = loadEntry(date);
    await Promise.race([opened, when(currentEntry, Boolean, LONG)]);
  }
  const day = get(currentEntry);
  return day?.date === date && !day._unread ? day : null;
}

/** In a browser people go on as soon as the screen shows what they did. */
async function save(change: Promise<unknown>, isThere: (day: DiaryDay) => boolean): Promise<void> {
  if (isNative) return void (await change);
  saving.add(change);
  const isDone = change.finally(() => saving.delete(change));
  isDone.catch((error: Error) => {
    // Nobody waits for it any more, so this ends the program.
    if (!TOO_LATE.test(error.message)) setTimeout(() => Promise.reject(error));
  });
  await Promise.race([isDone, when(currentEntry, (day) => !!day && isThere(day), LONG)]);
}

/**
 * Returns the picture of a food. Every second food has one, and it says which food it belongs to.
 */
export const pictureOf = (version: number) => (version % 2 ? `GIF89a ${text(version)}` : '');

/** Returns the version of a fast. Each end is different, because no two are at the same moment. */
export const stateOf = ({ end_at }: Fast) => (end_at ? `ended ${end_at}` : 'running');

/** Tells whether this device remembers that a setting has changed, also if the app ends now. */
async function isWrittenDown(key: 'appriseTag'): Promise<boolean> {
  if (!isNative) return (await queuedSettings()).includes(key);
  const { dbGetPendingSettings } = await import('@/db');
  const value = JSON.stringify(settings[key].get());
  return (await dbGetPendingSettings()).some((row) => row.key === key && row.value === value);
}

/** What people do all day, with the functions that the screens call. */
export const acts = {
  async logFood({ date, version, pick }) {
    const food = one(await ZvApi.getFoods(), pick);
    const source = `${version} of food ${food?.barcode}`;
    const entry = { nutrition: { calories: 100 }, ...food, name: 'Food', source };
    await look(date, pick);
    const logging = addDiaryItem({ ...entry, notes: text(version) }, pick % 4, date);
    await save(logging, ({ items }) => items.some((item) => item.source === source));
    return { thing: `${date} entry ${source}`, before: null, after: text(version) };
  },
  async changeEntry({ date, version, pick }) {
    const entry = one((await look(date, pick))?.items ?? [], pick);
    if (!entry) return;
    let before: Version = entry.notes ?? null;
    const change = ({ notes }: DiaryItem) => {
      if (isNative) before = notes ?? null;
      return { notes: text(version) };
    };
    await save(updateDiaryItem(entry.uuid, change, date), ({ items }) =>
      items.some(({ notes }) => notes === text(version)),
    );
    return { thing: `${date} entry ${entry.source}`, before, after: text(version) };
  },
  async correctPortion({ date, version, pick }) {
    const entry = one((await look(date, pick))?.items ?? [], pick);
    if (!entry) return;
    const change = updateDiaryItem(entry.uuid, { portion: version }, date);
    await save(change, ({ items }) => items.some(({ portion }) => portion === version));
    const thing = `${date} portion ${entry.source}`;
    return { thing, before: portionOf(entry), after: String(version) };
  },
  async removeEntry({ date, pick }) {
    const entry = one((await look(date, pick))?.items ?? [], pick);
    if (!entry) return;
    await save(
      removeDiaryItem(entry.uuid, date),
      ({ items }) => !items.some(({ uuid }) => uuid === entry.uuid),
    );
    return { thing: `${date} entry ${entry.source}`, before: entry.notes ?? null, after: null };
  },

  async drink({ date, version, pick }) {
    const log = { uuid: newUuid(), amount: version, time: '08:00' };
    await look(date, pick);
    await save(
      changeDay(date, (day) => addWater(day, log)),
      ({ water }) => water.some(({ uuid }) => uuid === log.uuid),
    );
    return { thing: `${date} water ${log.uuid}`, before: null, after: String(version) };
  },
  async correctDrink({ date, version, pick }) {
    const log = one((await look(date, pick))?.water ?? [], pick);
    if (!log) return;
    await save(changeWaterLog(log.uuid, { amount: version }, date), ({ water }) =>
      water.some(({ amount }) => amount === version),
    );
    const thing = `${date} water ${log.uuid}`;
    return { thing, before: String(log.amount), after: String(version) };
  },
  async undrink({ date, pick }) {
    const log = one((await look(date, pick))?.water ?? [], pick);
    if (!log) return;
    await save(
      removeWaterLog(log.uuid, date),
      ({ water }) => !water.some(({ uuid }) => uuid === log.uuid),
    );
    return { thing: `${date} water ${log.uuid}`, before: String(log.amount), after: null };
  },
  async note({ date, version, pick }) {
    const seen = await look(date, pick);
    if (!seen) return;
    let before: Version = seen.notes || null;
    const change = changeDay(date, (day) => {
      if (isNative) before = day.notes || null;
      return setNote(day, text(version));
    });
    await save(change, ({ notes }) => notes === text(version));
    return { thing: `${date} note`, before, after: text(version) };
  },
  async weigh({ date, version, pick }) {
    const { weight = null } = (await look(date, pick))?.body_stats ?? {};
    await save(
      saveBodyStats({ weight: version }, date),
      ({ body_stats }) => body_stats?.weight === version,
    );
    return {
      thing: `${date} weight`,
      before: weight ? String(weight) : null,
      after: String(version),
    };
  },
  async completeDay({ date, pick }) {
    const before = !!(await ZvApi.getDiaryDate(date)).completed_at;
    const unsure = await isUnsure(setDayCompletion(date, pick % 2 === 0));
    return { thing: `${date} complete`, before, after: pick % 2 === 0, unsure };
  },
  async completeMeal({ date, pick }) {
    const before = !!(await ZvApi.getDiaryDate(date)).completed_meals?.includes(1);
    const unsure = await isUnsure(setMealCompletion(date, 1, pick % 2 === 0));
    return { thing: `${date} meal 1 complete`, before, after: pick % 2 === 0, unsure };
  },

  async createFood({ version }) {
    const nutrition = { calories: version };
    const picture = pictureOf(version);
    const file = new File([picture], 'photo.gif', { type: 'image/gif' });
    const imgUrl = picture && (await ZvApi.uploadImage(file));
    await ZvApi.createFood({ name: text(version), barcode: String(version), nutrition, imgUrl });
    return { thing: `food ${version}`, before: null, after: text(version) };
  },
  async renameFood({ version, pick }) {
    const food = one(await ZvApi.getFoods(), pick);
    if (!food) return;
    await ZvApi.updateFood(food.id, { ...food, name: text(version) });
    return { thing: `food ${food.barcode}`, before: food.name, after: text(version) };
  },
  async deleteFood({ pick }) {
    const food = one(await ZvApi.getFoods(), pick);
    if (!food) return;
    await ZvApi.deleteFood(food.id);
    return { thing: `food ${food.barcode}`, before: food.name, after: null };
  },
  async createMeal({ version, pick }) {
    const food = one(await ZvApi.getFoods(), pick);
    const items = food ? [{ ...food, quantity: 2 }] : [];
    const meal = { name: text(version), notes: String(version), nutrition: {}, items };
    await ZvApi.createMeal(meal);
    return { thing: `meal ${version}`, before: null, after: text(version) };
  },
  async renameMeal({ version, pick }) {
    const meal = one(await ZvApi.getMeals(), pick);
    if (!meal) return;
    await ZvApi.updateMeal(meal.id, { ...meal, name: text(version) });
    return { thing: `meal ${meal.notes}`, before: meal.name, after: text(version) };
  },

  async deleteMeal({ pick }) {
    const meal = one(await ZvApi.getMeals(), pick);
    if (!meal) return;
    await ZvApi.deleteMeal(meal.id);
    return { thing: `meal ${meal.notes}`, before: meal.name, after: null };
  },
  async createRecipe({ version }) {
    const recipe = { name: text(version), notes: String(version), nutrition: {}, items: [] };
    await ZvApi.createMeal({ ...recipe, is_recipe: true });
    return { thing: `recipe ${version}`, before: null, after: text(version) };
  },
  async changeRecipe({ version, pick }) {
    const recipe = one(await ZvApi.getRecipes(), pick);
    if (!recipe) return;
    const food = one(await ZvApi.getFoods(), pick);
    const items = food ? [{ ...food, quantity: version }] : [];
    const servings = 1 + (version % 5);
    await ZvApi.updateMeal(recipe.id, { ...recipe, name: text(version), items, servings });
    return { thing: `recipe ${recipe.notes}`, before: recipe.name, after: text(version) };
  },

  async exercise({ date, version }) {
    const distance = String(version);
    await ZvApi.createActivity({ date, name: text(version), kcal: 100, distance });
    return { thing: `activity ${distance}`, before: null, after: text(version) };
  },
  async changeExercise({ date, version, pick }) {
    const entry = one(await ZvApi.getActivity(date), pick);
    if (!entry) return;
    await ZvApi.updateActivity(entry.id, { name: text(version) });
    return { thing: `activity ${entry.distance}`, before: entry.name, after: text(version) };
  },
  async removeExercise({ date, pick }) {
    const entry = one(await ZvApi.getActivity(date), pick);
    if (!entry) return;
    await ZvApi.deleteActivity(entry.id);
    return { thing: `activity ${entry.distance}`, before: entry.name, after: null };
  },
  async fast({ version }) {
    const running = await ZvApi.get<Fast | null>('/api/fasts/active');
    if (running) {
      const ended = await ZvApi.post<Fast>(`/api/fasts/${running.id}/end`);
      const after = stateOf(ended);
      return { thing: `fast ${running.goal_hours}`, before: 'running', after };
    }
    // A goal may be up to a week long.
    const goal_hours = version / 10;
    await ZvApi.post('/api/fasts/start', { goal_hours });
    return { thing: `fast ${goal_hours}`, before: null, after: 'running' };
  },

  /** Somebody forgot to end a fast, and corrects its end later. */
  async correctFast({ version, pick }) {
    const fasts = await ZvApi.get<Fast[]>('/api/fasts?limit=365');
    const fast = one(
      fasts.filter(({ end_at }) => end_at),
      pick,
    );
    if (!fast) return;
    const end_at = new Date(Date.parse(fast.start_at) + version * MINUTE).toISOString();
    await ZvApi.patch(`/api/fasts/${fast.id}`, { end_at, notes: text(version) });
    const after = stateOf({ ...fast, end_at });
    return { thing: `fast ${fast.goal_hours}`, before: stateOf(fast), after };
  },

  async set({ version }) {
    const before = settings.appriseTag.get();
    settings.appriseTag.set(text(version));
    // This takes milliseconds, also when the app has just been opened. Nobody closes it faster.
    const end = Date.now() + 2000;
    while (Date.now() < end && !(await isWrittenDown('appriseTag'))) await pause(0);
    return { thing: 'setting', before, after: text(version) };
  },
} satisfies Record<string, Act>;
export type ActName = keyof typeof acts;
