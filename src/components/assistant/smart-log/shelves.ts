/*
 * Loads the lists that the items of a sentence are matched against, and keeps the answers as long
 * as one set of shelves lives. `understand()` opens a new set for each sentence, so the next one
 * reads fresh data.
 */
import { ZvApi } from '@/data/api';
import { searchOff } from '@/data/sources/open-food-facts';
import { addDays, localDateStr } from '@/domain/dates';
import { wholeDay } from '@/domain/day';
import { now } from '@/platform/clock';

function once<Key, Value>(read: (key: Key) => Promise<Value>) {
  const answers = new Map<Key, Promise<Value>>();
  return (key: Key): Promise<Value> => {
    // Stores the promise and not its value, so simultaneous searches share one request. A rejected
    // promise is kept too.
    const answer = answers.get(key) ?? read(key);
    answers.set(key, answer);
    return answer;
  };
}

async function readYesterday() {
  const date = addDays(localDateStr(now()), -1);
  return wholeDay(date, await ZvApi.getDiaryDate(date));
}

/** The lists in which the items of a sentence are searched. Each is loaded once, when it is first needed. */
export const openShelves = () => ({
  foods: once<void, Awaited<ReturnType<typeof ZvApi.getFoods>>>(() => ZvApi.getFoods()),
  meals: once<void, Awaited<ReturnType<typeof ZvApi.getMeals>>>(() => ZvApi.getMeals()),
  recipes: once<void, Awaited<ReturnType<typeof ZvApi.getRecipes>>>(() => ZvApi.getRecipes()),
  yesterday: once<void, Awaited<ReturnType<typeof readYesterday>>>(readYesterday),
  outside: once((name: string) => searchOff(name)),
});
export type Shelves = ReturnType<typeof openShelves>;
