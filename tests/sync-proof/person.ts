import { settings } from '@/app/settings';
import { ZvApi } from '@/data/api';
import { queuedSettings } from '@/data/offline';
import { addDiaryItem, changeDay, removeDiaryItem, updateDiaryItem } from '@/day';
import { saveBodyStats, setDayCompletion, setMealCompletion } from '@/day';
import { addWater, setNote } from '@/domain/day';
import { MINUTE } from '@/domain/lengths-of-time';
import type { DateKey, DiaryItem, Fast } from '@/domain/records';
import { isNative } from '@/platform/native';
import { pause } from '@/platform/pause';
import { newUuid } from '@/platform/random';
import { ENDED } from './ledger';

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

interface Asked {
  date: DateKey;
  /** A number that no other action gets. */
  version: number;
  /** This number chooses one of the things that are there. */
  pick: number;
}
type Act = (asked: Asked) => Promise<Action | undefined>;
/** Marks a record that a browser hasn't sent yet. */
type Pending = { _pending?: boolean };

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

/**
 * Returns the picture of a food. Every second food has one, and it says which food it belongs to.
 */
export const pictureOf = (version: number) => (version % 2 ? `GIF89a ${text(version)}` : '');

/** Returns the version of a fast. Each end is different, because no two are at the same moment. */
export const stateOf = ({ end_at }: Fast) => (end_at ? `${ENDED} ${end_at}` : 'running');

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
    await addDiaryItem({ ...entry, notes: text(version) }, pick % 4, date);
    return { thing: `${date} entry ${source}`, before: null, after: text(version) };
  },
  async changeEntry({ date, version, pick }) {
    const entry = one((await ZvApi.getDiaryDate(date)).items, pick);
    if (!entry) return;
    let before: Version = null;
    const change = ({ notes }: DiaryItem) => {
      before = notes ?? null;
      return { notes: text(version) };
    };
    await updateDiaryItem(entry.uuid, change, date);
    return { thing: `${date} entry ${entry.source}`, before, after: text(version) };
  },
  async removeEntry({ date, pick }) {
    const entry = one((await ZvApi.getDiaryDate(date)).items, pick);
    if (!entry) return;
    await removeDiaryItem(entry.uuid, date);
    return { thing: `${date} entry ${entry.source}`, before: entry.notes ?? null, after: null };
  },

  async drink({ date, version }) {
    const log = { uuid: newUuid(), amount: version, time: '08:00' };
    await changeDay(date, (day) => addWater(day, log));
    return { thing: `${date} water ${log.uuid}`, before: null, after: String(version) };
  },
  async undrink({ date, pick }) {
    const log = one((await ZvApi.getDiaryDate(date)).water, pick);
    if (!log) return;
    const isAnother = ({ uuid }: typeof log) => uuid !== log.uuid;
    await changeDay(date, (day) => ({ ...day, water: day.water.filter(isAnother) }));
    return { thing: `${date} water ${log.uuid}`, before: String(log.amount), after: null };
  },
  async note({ date, version }) {
    let before: Version = null;
    await changeDay(date, (day) => {
      before = day.notes || null;
      return setNote(day, text(version));
    });
    return { thing: `${date} note`, before, after: text(version) };
  },
  async weigh({ date, version }) {
    const { weight = null } = (await ZvApi.getDiaryDate(date)).body_stats;
    await saveBodyStats({ weight: version }, date);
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
      const ended = await ZvApi.post<Fast & Pending>(`/api/fasts/${running.id}/end`);
      const after = ended._pending ? ENDED : stateOf(ended);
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
