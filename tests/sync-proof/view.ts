/*
 * Reads all that a device holds through its data layer and lays it out flat under the names of
 * things. Each thing goes through one inner function, which keeps a short version to compare with
 * what a person typed, and a normalised record to compare between devices. Foods are fetched
 * first, because the entries of the diary are checked against them. Broken links and wrong
 * pictures become things of their own, so a comparison finds them like any other difference.
 */
import { apiUrl, portableAssetUrl } from '@/app/runtime';
import { settings } from '@/app/settings';
import { ZvApi } from '@/data/api';
import type { DiaryItem, Fast } from '@/domain/records';
import { serverIngredient } from '@/domain/wire';
import { isNative } from '@/platform/native';
import { pictureOf, portionOf, stateOf, type Version } from './person';

/** Everything that a device shows, by the names of things. `all` is what every device has to agree on. */
export interface View {
  versions: Record<string, Version>;
  all: Record<string, unknown>;
}

/**
 * Fields that may differ between devices. How often a food was used is only sent along with other
 * changes.
 */
const OWN = [
  'id',
  'server_id',
  'food_device',
  'created_at',
  'updated_at',
  'usage_count',
  'last_used_at',
  'visibility',
];

/**
 * The reviver works from the innermost values outwards. Dropping nulls makes a missing field equal
 * to an empty one, and sorting the keys takes away differences in order: `{ b: 1, a: null, id: 7
 * }` becomes `{ b: 1 }`. A record that is null as a whole becomes undefined.
 */
const shared = (record: unknown) =>
  JSON.parse(JSON.stringify(record), function (key, value) {
    if (OWN.includes(key) || value === null) return undefined;
    if (key === 'imgUrl') return portableAssetUrl(value);
    if (typeof value !== 'object' || Array.isArray(value)) return value;
    return Object.fromEntries(
      Object.entries(value).sort(([one], [other]) => (one < other ? -1 : 1)),
    );
  }) as unknown;

/** Returns what the server sends for a picture's address, whichever device asks. */
const seenAt = async (url: string) => (await fetch(apiUrl(portableAssetUrl(url)))).text();

export async function view(): Promise<View> {
  const seen: View = { versions: {}, all: {} };
  function see(thing: string, version: Version | undefined, record: unknown = version) {
    // A duplicate must not hide behind the first thing of its name, so it gets a key that other
    // devices lack.
    const name = thing in seen.versions ? `${thing}, twice` : thing;
    seen.versions[name] = version ?? null;
    seen.all[name] = shared(record ?? null);
  }
  const foods = await ZvApi.getFoods();
  /** Checks that an entry still leads to the food from which it was logged. */
  function seeFoodOf({ source = '', food_server_id }: DiaryItem) {
    // The word before the barcode matters: with it, food 2 doesn't match an entry that came from
    // food 12.
    const food = foods.find(({ barcode }) => source.endsWith(`food ${barcode}`));
    // Only a wrong link adds a thing. An entry whose food no longer exists is passed over.
    if (food && food_server_id !== (food.server_id ?? food.id)) see(`${source}, without it`, null);
  }
  for (const day of await ZvApi.getAllDiary()) {
    const { date, items, water, notes, body_stats, completed_at, completed_meals } = day;
    for (const item of items) {
      see(`${date} entry ${item.source}`, item.notes, item);
      const portion = portionOf(item);
      if (portion) see(`${date} portion ${item.source}`, portion);
      seeFoodOf(item);
    }
    for (const log of water) see(`${date} water ${log.uuid}`, String(log.amount), log);
    // An empty note counts as none, as does a weight of 0 below.
    see(`${date} note`, notes || null);
    see(`${date} weight`, body_stats.weight ? String(body_stats.weight) : null);
    see(`${date} complete`, !!completed_at, completed_at);
    see(`${date} meal 1 complete`, !!completed_meals?.includes(1));
  }
  for (const food of foods) {
    see(`food ${food.barcode}`, food.name, food);
    const picture = food.imgUrl && (await seenAt(food.imgUrl));
    // Compares what the address delivers, since addresses may differ between devices. Nothing is
    // added when the picture is the expected one.
    if (picture !== pictureOf(Number(food.barcode)))
      see(`food ${food.barcode}, its picture`, picture || 'none');
  }
  for (const meal of [...(await ZvApi.getMeals()), ...(await ZvApi.getRecipes())])
    see(`${meal.is_recipe ? 'recipe' : 'meal'} ${meal.notes}`, meal.name, {
      ...meal,
      items: isNative ? meal.items : meal.items.map(serverIngredient),
    });
  for (const entry of await ZvApi.getActivityRange('2000-01-01', '2100-01-01'))
    see(`activity ${entry.distance}`, entry.name, entry);
  for (const fast of await ZvApi.get<Fast[]>('/api/fasts?limit=365'))
    see(`fast ${fast.goal_hours}`, stateOf(fast), fast);
  see('setting', settings.appriseTag.get());
  return seen;
}
