import { randomUUID } from 'node:crypto';
import { Hono, type Context as Request } from 'hono';
import { resizeItem } from '@/domain/amount';
import { searchOf } from '@/domain/catalogue-search';
import { newEntry, type Loggable } from '@/domain/entry';
import { asIngredient } from '@/domain/ingredient';
import type { MealDraft } from '@/domain/records';
import { USUAL_MEALS } from '@/domain/usual-meals';
import type { ApiTokens } from '../api-tokens';
import type { Context, Env } from '../context';
import { blankDay } from '../days';
import {
  readAll,
  bodyOf,
  dateParam,
  list,
  maybe,
  number,
  oneOf,
  record,
  refuse,
  readSent,
  text,
  whole,
} from '../input';
import type { StoredRecord } from '../records';
import { bearerOf } from '../session';
import { recordShapes } from '../shapes';
import { clockOf, stamp } from '../times';
import { mealSlot } from './diary';

type Answer = (context: Context, c: Request<Env>) => Response | Promise<Response>;
type Kind = 'food' | 'meal' | 'recipe';

const MOST = 200;

const kindOf = ({ is_recipe }: StoredRecord): Kind => (is_recipe ? 'recipe' : 'meal');

/** Returns a record as one portion. A saved meal is as much as its ingredients. */
const portionOf = (row: StoredRecord) => asIngredient(row as unknown as MealDraft);

/** A food as other programs get it. Its fields must not change. */
function shownFood(kind: Kind, row: StoredRecord) {
  const { portion, unit, nutrition } = portionOf(row);
  return {
    kind,
    id: row.id,
    name: String(row.name),
    brand: row.brand ? String(row.brand) : null,
    barcode: row.barcode ?? null,
    portion: portion ?? null,
    unit: unit ?? null,
    nutrition,
    updated_at: row.updated_at,
  };
}

const listFoods: Answer = ({ records }, c) => {
  const asked = { q: maybe(text), limit: maybe(whole), offset: maybe(whole) };
  const { q, limit, offset } = readAll(c.req.query(), asked);
  const owner = c.get('owner');
  const own = [
    ...records.foods.list(owner).map((row) => shownFood('food', row)),
    ...records.meals.list(owner).map((row) => shownFood(kindOf(row), row)),
  ].sort((one, other) => one.name.localeCompare(other.name));
  const { items, count } = searchOf(own)(q ?? '');
  const begin = offset ?? 0;
  const most = Math.min(MOST, limit ?? 25);
  return c.json({ items: items.slice(begin, begin + most), total: count });
};

const mealsOf = ({ settings }: Context, owner: number) =>
  (settings.get(owner, 'mealNames') as string[] | undefined) ?? USUAL_MEALS;

function dayOf(context: Context, c: Request<Env>) {
  const [owner, date] = [c.get('owner'), dateParam(c)];
  const { items, water, body_stats, notes } = context.days.get(owner, date) ?? blankDay(date);
  return { date, meals: mealsOf(context, owner), items, water, body_stats, notes };
}

const entry = {
  uuid: text,
  meal: mealSlot,
  name: text,
  brand: maybe(text),
  portion: maybe(number),
  unit: maybe(text),
  quantity: maybe(number),
  nutrition: recordShapes.foods.nutrition,
};

/**
 * Returns the food that a program wants to log. Either `id` names one of the person's own, and the
 * other fields change it, or these fields describe all of it.
 */
function described({ records }: Context, owner: number, item: Record<string, unknown>): Loggable {
  const { kind, id } = readAll(item, {
    kind: maybe(oneOf('food', 'meal', 'recipe')),
    id: maybe(number),
  });
  const table = kind === 'meal' || kind === 'recipe' ? 'meals' : 'foods';
  const stored = id === null ? undefined : records[table].get(owner, id);
  if (id !== null && !stored) refuse('server.no_such_record', 400, { value: kind ?? 'food', id });
  const whole = stored && portionOf(stored);
  const sent = readSent(item, entry);
  const food = { quantity: 1, ...whole, imgUrl: stored?.img_url, ...sent } as Loggable;
  // 60 g of oats have the energy of 60 g, unless the program says how much that is.
  if (whole && (sent.portion || sent.unit) && !sent.nutrition) {
    const { portion = null } = sent;
    const amount = { portion, unit: food.unit || 'g', quantity: food.quantity ?? 1 };
    Object.assign(food, resizeItem(whole, amount, whole));
  }
  if (!food.name?.trim()) refuse('server.entry_needs_name');
  // Entries refer to foods and recipes, but not to meals.
  return kind === 'meal' ? { ...food, id: undefined } : food;
}

/** Returns only what was sent of each new entry: a token that may write is not always allowed to read. */
const addEntries: Answer = async (context, c) => {
  const { days, sql } = context;
  const [owner, date] = [c.get('owner'), dateParam(c)];
  const { items } = readAll(await bodyOf(c), { items: list(record) });
  const meals = mealsOf(context, owner).length;
  const added = sql.write(() => {
    const now = sql.tick();
    const entries = items.map((item) => {
      const food = described(context, owner, item);
      const { uuid = randomUUID(), meal = 0 } = food;
      // The diary would count the entry without showing it.
      if (meal >= meals) refuse('server.no_such_meal', 400, { meal, last: meals - 1 });
      return { said: { ...item, uuid }, entry: newEntry(food, { uuid, meal, at: stamp(now) }) };
    });
    const known = new Set(days.get(owner, date)?.items.map(({ uuid }) => uuid));
    const isNew = (uuid: string) => !known.has(uuid) && !days.isDeleted(owner, date, uuid);
    const fresh = entries.filter(({ entry }) => isNew(entry.uuid));
    if (fresh.length)
      days.save(owner, date, { items: fresh.map(({ entry }) => entry) }, clockOf(now));
    return fresh.map(({ said }) => said);
  });
  return c.json({ date, items: added });
};

/** Everything that a token can give access to. `docs/federation.md` describes it. */
export const PROGRAM_ROUTES: {
  scope: string;
  description: string;
  method: 'GET' | 'POST';
  path: string;
  answer: Answer;
}[] = [
  {
    scope: 'read:foods',
    description: 'Read your foods, meals and recipes',
    method: 'GET',
    path: '/foods',
    answer: listFoods,
  },
  {
    scope: 'read:diary',
    description: 'Read the days of your diary',
    method: 'GET',
    path: '/diary/:date',
    answer: (context, c) => c.json(dayOf(context, c)),
  },
  {
    scope: 'write:diary',
    description: 'Add entries to your diary',
    method: 'POST',
    path: '/diary/:date',
    answer: addEntries,
  },
];

/**
 * Requests of other programs. They need a token: a session isn't accepted here, and a token nowhere
 * else.
 */
export function v1(context: Context, tokens: ApiTokens) {
  const app = new Hono<Env>();
  for (const { scope, method, path, answer } of PROGRAM_ROUTES)
    app.on(method, path, (c) => {
      const token = tokens.use(bearerOf(c) ?? '') ?? refuse('server.token_opens_nothing', 401);
      if (!token.scopes.includes(scope)) refuse('server.token_lacks_scope', 403, { scope });
      c.set('owner', token.owner);
      return answer(context, c);
    });
  return app.all('*', () => refuse('server.nothing_here', 404));
}
