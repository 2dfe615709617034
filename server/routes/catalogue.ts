/*
 * Serves foods or meals, depending on `table`, from one set of handlers. Reading and copying look
 * among the person's own records first and then among the shared ones, while changing, removing,
 * using and sharing go by the owner alone. Writes run inside `sql.write` with a time from
 * `sql.tick()`, and a record that isn't found ends in the 404 of `missing`.
 */
import { Hono } from 'hono';
import { addToCatalogue, unlinked } from '../catalogue';
import type { Context, Env } from '../context';
import { readAll, bodyOf, date, idParam, list, maybe, number, oneOf, refuse } from '../input';
import { clockOfRequest, directChange } from '../times';

/** Foods, or meals with their recipes: one's own and what others share. */
export function catalogue(context: Context, table: 'foods' | 'meals') {
  const { sql, accounts, sharing } = context;
  const records = context.records[table];
  // With an `id` this is a lookup, of which callers take the first element. While sharing is off
  // the list is empty, so somebody else's record gives a 404 even to those who know its number.
  const shared = (owner: number, id?: number) => (sharing() ? records.shared(owner, id) : []);
  const missing = () => refuse(table === 'foods' ? 'server.food_gone' : 'server.meal_gone', 404);

  return new Hono<Env>()
    .get('/', (c) => {
      const owner = c.get('owner');
      const rows = c.req.query('group') ? shared(owner) : records.list(owner);
      const recipes = !!c.req.query('recipes');
      // Both sides are made boolean, so a record whose `is_recipe` is 0, null or absent counts as
      // no recipe.
      return c.json(rows.filter(({ is_recipe }) => !!is_recipe === recipes));
    })
    .post('/', async (c) => {
      const body = await bodyOf(c);
      if (!String(body.name ?? '').trim()) refuse('server.name_needed');
      const added = sql.write(() =>
        addToCatalogue(context, table, c.get('owner'), body, clockOfRequest(c, sql.tick(), body)),
      );
      return c.json(added);
    })
    .get('/:id', (c) => {
      const [owner, id] = [c.get('owner'), idParam(c)];
      return c.json(records.get(owner, id) ?? shared(owner, id)[0] ?? missing());
    })
    .put('/:id', async (c) => {
      const [id, body] = [idParam(c), await bodyOf(c)];
      const changed = sql.write(() =>
        records.change(c.get('owner'), id, directChange(body), clockOfRequest(c, sql.tick(), body)),
      );
      return c.json(changed?.row ?? missing());
    })
    .delete('/:id', (c) => {
      const id = idParam(c);
      const deleted = sql.write(() =>
        records.remove(c.get('owner'), id, clockOfRequest(c, sql.tick())),
      );
      return deleted ? c.json({ ok: true }) : missing();
    })
    .post('/:id/copy', async (c) => {
      const [owner, id, { client_key }] = [c.get('owner'), idParam(c), await bodyOf(c)];
      const own = records.get(owner, id);
      const source = own ?? shared(owner, id)[0] ?? missing();
      // The copy starts with no history of use. `client_key` has to come after the spread, so that
      // the copy carries the key of this request and not the one of its source.
      const copy = { ...source, usage_count: 0, last_used_at: null, favorite: 0, client_key };
      const copied = sql.write(() => {
        const clock = clockOfRequest(c, sql.tick());
        // People who have the product already keep theirs. A second copy of one's own food is intended.
        if (!own) {
          // Copying shared record 12 twice finds `copy of 12` the second time and returns the
          // first copy. If that copy was deleted since, a new one is added and remembered under
          // the same key.
          const key = `copy of ${id}`;
          const before = records.known(owner, key);
          if (before && !before.deleted_at) return before;
          // `unlinked` is spread after `copy`, so its fields win over those of the source.
          const theirs = { ...copy, ...unlinked(source), created_at: null };
          const added = addToCatalogue(context, table, owner, theirs, clock);
          records.remember(owner, key, added.id);
          return added;
        }
        // A copy of "Soup" is named "Soup (copy)". Only a repeated `client_key` gives back an
        // earlier copy here; a request with a new key makes another one.
        const second = { ...directChange(copy), name: `${own.name} (copy)`, created_at: null };
        return records.known(owner, client_key) ?? records.create(owner, second, clock);
      });
      return c.json(copied);
    })
    .post('/:id/used', async (c) => {
      const [id, body] = [idParam(c), readAll(await bodyOf(c), { date })];
      const used = sql.write(() => records.use(c.get('owner'), id, body.date, sql.tick()));
      return used ? c.json({ ok: true }) : missing();
    })
    .patch('/:id/share', async (c) => {
      const [id, body] = [idParam(c), await bodyOf(c)];
      const { visibility, user_ids } = readAll(body, {
        visibility: oneOf('private', 'group', 'specific'),
        user_ids: maybe(list(number)),
      });
      // Without accounts there is nobody to share with, so this is refused before anything is
      // written.
      if (!accounts.exist()) refuse('server.sharing_needs_accounts', 409);
      const shares = sql.write(() =>
        records.share(c.get('owner'), id, visibility, user_ids ?? [], sql.tick()),
      );
      return shares ? c.json({ ok: true }) : missing();
    });
}
