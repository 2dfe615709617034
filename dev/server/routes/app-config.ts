/*
 * Tells the client which settings apply, which of them the environment has fixed, and how much is
 * shared with the caller. All three routes only read, and work out their answers afresh for each
 * request.
 */
import { Hono } from 'hono';
import type { Context, Env } from '../context';
import { modelOfServer } from './ai';

/** What the server allows and what its environment has fixed. */
export function appConfig({ accounts, config, records, sharing }: Context, defaults = {}) {
  // `defaults` is spread first, so the keys after it replace any of the same name.
  return new Hono<Env>()
    .get('/', (c) =>
      c.json({
        // Among them are secrets.
        ...((!accounts.exist() || c.get('session')?.account.role === 'admin') && defaults),
        food_sharing_enabled: sharing(),
        session_hours: Number(config.get('session_hours') ?? 8760),
        registration_open: !accounts.exist(),
      }),
    )
    .get('/env-locks', (c) =>
      c.json({
        smtp: false,
        ai: !!modelOfServer(),
        ai_enabled: !!modelOfServer(),
        off_local: false,
        off_local_only: false,
        oidc_provider_ids: [],
        dravick_connected: process.env.DRAVICK_CONNECTED === '1',
      }),
    )
    .get('/sharing', (c) => {
      const enabled = sharing();
      const foods = enabled ? records.foods.shared(c.get('owner')) : [];
      const meals = enabled ? records.meals.shared(c.get('owner')) : [];
      // Recipes are meals with a flag and are counted apart: 10 shared meals with 3 recipes among
      // them give 7 meals and 3 recipes.
      const recipes = meals.filter(({ is_recipe }) => is_recipe);
      // A kind without a saved setting is private and names nobody.
      const bulk = (kind: string) => ({
        visibility: config.get(`bulk_vis_${kind}`) ?? 'private',
        user_ids: JSON.parse(config.get(`bulk_users_${kind}`) ?? '[]'),
      });
      return c.json({
        sharing_enabled: enabled,
        foods: foods.length,
        meals: meals.length - recipes.length,
        recipes: recipes.length,
        bulk: { foods: bulk('foods'), meals: bulk('meals'), recipes: bulk('recipes') },
      });
    });
}
