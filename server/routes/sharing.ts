/*
 * Reports what somebody shares, stores their choices for whole kinds of records, and applies such
 * a choice. Storing and applying are separate: the PUT route writes only to shared_before, while
 * bulk-share changes the records. The status reads both, taking its counts from the records and
 * the choices from the table.
 */
import { Hono } from 'hono';
import type { Context, Env } from '../context';
import {
  readAll,
  bodyOf,
  list,
  number,
  oneOf,
  parseJson,
  refuse,
  text,
  type Reader,
} from '../input';

/** What people can share all at once, with the rows that belong to it. */
const kinds = {
  foods: { table: 'foods', where: 'TRUE' },
  meals: { table: 'meals', where: 'NOT coalesce($.is_recipe, 0)' },
  recipes: { table: 'meals', where: '$.is_recipe' },
} as const;
type Kind = keyof typeof kinds;
/**
 * Taken from the table above, so the accepted targets and the personal keys follow it when a kind
 * is added.
 */
const names = Object.keys(kinds) as Kind[];

const visibility = oneOf('private', 'group', 'specific');
const people = list(number);

/**
 * Checks the list inside the text and writes it anew, so '[1, 2]' is stored as '[1,2]'. The status
 * relies on this when it parses the value.
 */
const peopleAsText: Reader<string> = (value, name) =>
  JSON.stringify(people(parseJson(text(value, name)), name));

/**
 * The keys under which a person's choices for all their foods, meals or recipes are stored. Unlike
 * the server's settings, everybody may write their own.
 */
const personalKeys = new Map<string, Reader<string>>(
  names.flatMap((kind) => [
    [`bulk_vis_${kind}`, visibility],
    [`bulk_users_${kind}`, peopleAsText],
  ]),
);

/** Requests about who sees whose foods. */
export function sharingStatus({ records, sharing, sql }: Context) {
  const chosen = (owner: number, key: string) =>
    sql.get<{ value: string }>(
      'SELECT value FROM shared_before WHERE owner = ? AND key = ?',
      owner,
      key,
    )?.value;

  return new Hono<Env>()
    .put('/', async (c, next) => {
      const { key, value } = await bodyOf(c);
      const read = personalKeys.get(String(key));
      // Another key is no error: the request goes on to the next handler that matches.
      if (!read) return next();
      // The value is checked while the arguments are gathered, so a bad one throws before anything
      // is written.
      sql.run(
        'INSERT OR REPLACE INTO shared_before (owner, key, value) VALUES (?, ?, ?)',
        c.get('owner'),
        String(key),
        read(value, String(key)),
      );
      return c.json({ ok: true });
    })
    .get('/sharing', (c) => {
      const owner = c.get('owner');
      const isOn = sharing();
      // While sharing is off the counts are 0, but the stored choices are still reported.
      const foods = isOn ? records.foods.shared(owner) : [];
      const meals = isOn ? records.meals.shared(owner) : [];
      // Recipes are stored among the meals. Of 5 shared records with 2 recipes, the answer counts
      // 3 meals and 2 recipes.
      const recipes = meals.filter(({ is_recipe }) => is_recipe);
      const bulk = names.map((kind) => [
        kind,
        {
          visibility: chosen(owner, `bulk_vis_${kind}`) ?? 'private',
          user_ids: JSON.parse(chosen(owner, `bulk_users_${kind}`) ?? '[]'),
        },
      ]);
      return c.json({
        sharing_enabled: isOn,
        foods: foods.length,
        meals: meals.length - recipes.length,
        recipes: recipes.length,
        bulk: Object.fromEntries(bulk),
      });
    });
}

/** Changes who sees all of somebody's foods, meals or recipes. */
export const bulkShare = ({ accounts, records, sql }: Context) =>
  new Hono<Env>().post('/bulk-share', async (c) => {
    const shape = { visibility, targets: list(oneOf(...names)), user_ids: people };
    const asked = readAll(await bodyOf(c), shape);
    if (!accounts.exist()) refuse('server.sharing_needs_accounts', 409);
    // People count only for 'specific'; with another visibility the ids that were sent are
    // dropped.
    const chosen = asked.visibility === 'specific' ? asked.user_ids : [];
    sql.write(() => {
      // All targets get the same tick. Meals and recipes change the same table, and their
      // conditions keep them to different rows.
      const now = sql.tick();
      for (const { table, where } of asked.targets.map((kind) => kinds[kind]))
        records[table].shareAll(c.get('owner'), where, asked.visibility, chosen, now);
    });
    return c.json({ ok: true });
  });
