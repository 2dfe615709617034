/*
 * Provides two recipe servers with separate tokens, both filled from the same six dishes. `mealie`
 * checks one token for all its routes and offers pages and a name filter, while `panvelo` checks
 * scopes per route and offers offset, limit and a plain search. The data is built once when the
 * module loads and no route changes it, so an answer depends on the request alone.
 */
import { Hono } from 'hono';
import { createMiddleware } from 'hono/factory';

export const MEALIE_TOKEN = 'mealie-token';
/** Each token gives access to what its name says. */
export const PANVELO_TOKENS: Record<string, string[]> = {
  'panvelo-token': ['read:recipes', 'read:pantry'],
  'panvelo-recipes': ['read:recipes'],
  'panvelo-pantry': ['read:pantry'],
  // This one is of an old version without a pantry.
  'panvelo-old': ['read:recipes', 'old'],
};

const DISHES = [
  'Apple Pie',
  'Lentil Soup',
  'Pasta al Forno',
  'Chickpea Curry',
  'Pancakes',
  'Ratatouille',
];
const slug = (name: string) => name.toLowerCase().replace(/\W+/g, '-');
/**
 * Without a header this gives an empty text, which is no known token, so the callers need no extra
 * check.
 */
const bearer = (header?: string) => header?.replace(/^Bearer /, '') ?? '';

/**
 * The place goes into the id as one digit, so the ids keep their form for up to ten dishes. Even
 * places are desserts: place 0 is Apple Pie with 250 kcal, place 1 is Lentil Soup, a dinner with
 * 290.
 */
const mealieRecipes = DISHES.map((name, place) => ({
  id: `5f0c${place}a2e-0000-4000-8000-00000000000${place}`,
  slug: slug(name),
  name,
  orgURL: `https://www.kitchen-notes.example/${slug(name)}`,
  recipeCategory: [{ name: place % 2 ? 'Dinner' : 'Dessert' }],
  nutrition: {
    calories: `${250 + place * 40} kcal`,
    proteinContent: `${8 + place} g`,
    carbohydrateContent: `${30 + place} g`,
    fatContent: '9 g',
    sodiumContent: '300',
  },
}));

/**
 * Applies a filter with one condition, or several with OR between them: `name LIKE "%pie%"`. Every
 * quote begins or ends a text.
 */
function filtered(filter: string) {
  const conditions = [...filter.matchAll(/name\s+LIKE\s+"([^"]*)"/gi)].map(([, text]) =>
    text!.toLowerCase(),
  );
  // Null means a filter that can't be read and becomes a 400. A readable filter without matches
  // gives an empty list and a 200.
  if (!conditions.length) return null;
  const holds = (name: string, like: string) => {
    // Escaping has to come first, or it would also hit the inserted dots and stars. `%pie%`
    // becomes `.*pie.*` and matches "apple pie", while `pie` alone doesn't, as the pattern has to
    // cover the whole name.
    const pattern = like
      .replace(/[.*+?^${}()|[\]\\]/g, '\\$&')
      .replaceAll('%', '.*')
      .replaceAll('_', '.');
    return new RegExp(`^${pattern}$`).test(name);
  };
  return mealieRecipes.filter(({ name }) =>
    conditions.some((like) => holds(name.toLowerCase(), like)),
  );
}

/** A recipe server that somebody runs at home. */
export const mealie = () =>
  new Hono()
    .use(
      createMiddleware(async (c, next) =>
        bearer(c.req.header('authorization')) === MEALIE_TOKEN
          ? next()
          : c.json({ detail: 'Could not validate credentials' }, 401),
      ),
    )
    .get('/api/recipes', (c) => {
      const { queryFilter, perPage = '50', page = '1' } = c.req.query();
      const found = queryFilter ? filtered(queryFilter) : mealieRecipes;
      if (!found) return c.json({ detail: { message: 'Invalid query filter' } }, 400);
      const [size, at] = [Number(perPage), Number(page)];
      const items = found
        .slice((at - 1) * size, at * size)
        .map(({ nutrition: _, ...recipe }) => recipe);
      const total_pages = Math.ceil(found.length / size);
      return c.json({ page: at, per_page: size, total: found.length, total_pages, items });
    })
    .get('/api/recipes/:slug', (c) => {
      const recipe = mealieRecipes.find((each) => each.slug === c.req.param('slug'));
      return recipe ? c.json(recipe) : c.json({ detail: 'Not Found' }, 404);
    });

const updated_at = '2026-03-01T12:00:00.000Z';
const ingredient = (
  name: string,
  portion: number,
  unit: string,
  calories: number,
  quantity = 1,
) => ({
  name,
  portion,
  unit,
  quantity,
  nutrition: { calories },
});

/**
 * Twenty rounds of the six dishes. The first round has plain names, then place 6 is "Apple Pie No.
 * 2" and place 119 is "Ratatouille No. 20".
 */
const panveloRecipes = Array.from({ length: 120 }, (_, place) => {
  const name = DISHES[place % DISHES.length]!;
  return {
    id: place + 1,
    name: place < DISHES.length ? name : `${name} No. ${Math.floor(place / DISHES.length) + 1}`,
    img_url: null,
    servings: 4,
    nutrition: { calories: 450, proteins: 18, carbohydrates: 60, fat: 12, sodium: 400 },
    portion: null,
    unit: 'serving',
    source_url: `https://kitchen-notes.example/${place + 1}`,
    updated_at,
    items: [ingredient('Pasta', 250, 'g', 900, 2), ingredient('Tomatoes', 400, 'g', 80)],
  };
});
const pantry = ['Flour', 'Sugar', 'Red Lentils', 'Coconut Milk', 'Skyr Natural'].map(
  (name, place) => ({
    id: place + 1,
    name,
    brand: place % 2 ? 'Golden Paddy' : null,
    barcode: name === 'Skyr Natural' ? '2000000010014' : null,
    portion: 100,
    unit: 'g',
    nutrition: { calories: 100 + place * 60, proteins: 5 },
    source_app: 'panvelo',
    source_external_id: `pantry:${place + 1}`,
    updated_at,
  }),
);

/** Panvelo, a server for recipes and a pantry. It returns at most 25 of them at a time. */
export function panvelo() {
  const list = <Item extends { name: string }>(all: Item[], query: Record<string, string>) => {
    const found = all.filter(({ name }) =>
      name.toLowerCase().includes((query.q ?? '').toLowerCase()),
    );
    const offset = Number(query.offset ?? 0);
    // A larger limit is cut to 25 without an error, so a client has to go on by offset until it
    // has `total` items: the 120 recipes take five requests, the last with 20.
    return {
      items: found.slice(offset, offset + Math.min(25, Number(query.limit ?? 25))),
      total: found.length,
    };
  };
  const scope = (wanted?: string) =>
    createMiddleware(async (c, next) => {
      // An unknown token gives 401, and a known one without the scope gives 403. Without `wanted`,
      // any known token will do.
      const scopes = PANVELO_TOKENS[bearer(c.req.header('authorization'))];
      if (!scopes) return c.json({ error: 'Invalid token' }, 401);
      if (wanted && !scopes.includes(wanted)) return c.json({ error: 'Missing scope' }, 403);
      return next();
    });
  return new Hono()
    .get('/api/v1/me', scope(), (c) =>
      c.json({
        user: { username: 'ada' },
        scopes: PANVELO_TOKENS[bearer(c.req.header('authorization'))],
        instance: 'Kitchen',
      }),
    )
    .get('/api/v1/recipes', scope('read:recipes'), (c) =>
      c.json(list(panveloRecipes, c.req.query())),
    )
    .get('/api/v1/recipes/:id', scope('read:recipes'), (c) => {
      const recipe = panveloRecipes.find(({ id }) => String(id) === c.req.param('id'));
      return recipe ? c.json(recipe) : c.json({ error: 'Not found' }, 404);
    })
    .get('/api/v1/pantry', async (c, next) => {
      // Has to be registered before the next route, because handlers run in that order. Otherwise
      // the old token would get 403 for its missing scope instead of the 404 of a server without a
      // pantry.
      const isOld = PANVELO_TOKENS[bearer(c.req.header('authorization'))]?.includes('old');
      return isOld ? c.json({ error: 'Not found' }, 404) : next();
    })
    .get('/api/v1/pantry', scope('read:pantry'), (c) => c.json(list(pantry, c.req.query())));
}
