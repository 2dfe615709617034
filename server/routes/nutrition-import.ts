/*
 * Turns an uploaded form into the options of an import, then previews or commits it. Both routes
 * read the form with the same function, so a form means the same in both. Meal names, time zone
 * and date format come from the form, else from the owner's settings, else from the defaults.
 */
import { Hono, type Context as Request } from 'hono';
import { settingTable } from '@/app/settings/table';
import { isHistorySource } from '@/domain/nutrition-history';
import type { Context, Env } from '../context';
import { readAll, list, maybe, oneOf, parseJson, refuse, text } from '../input';
import { importHistory, previewHistory, type HistoryImport } from '../nutrition-import';

/** Requests that import past days from another tracker's file. */
export function nutritionImport(context: Context) {
  const { settings } = context;

  async function readForm(c: Request<Env>) {
    const form = await c.req.formData().catch(() => refuse('server.form_with_file'));
    const file = form.get('file');
    // A field can also be missing or hold plain text; both are refused here.
    if (!(file instanceof File)) return refuse('server.form_with_file');
    const source = form.get('source');
    if (!isHistorySource(source)) return refuse('server.no_such_source');
    const sent = readAll(Object.fromEntries(form), {
      mealNames: maybe(text),
      shownNames: maybe(text),
      timezone: maybe(text),
      dateFormat: maybe(text),
      languages: maybe(text),
      onDuplicate: maybe(oneOf('skip', 'merge', 'replace')),
    });
    // A client may leave out settings that the server knows. Without accounts it knows none, and
    // the defaults apply.
    const known = <Key extends 'mealNames' | 'timezone' | 'dateFormat'>(key: Key) =>
      settings.get(c.get('owner'), key) ?? settingTable[key].fallback;
    // Sent names arrive as JSON text, stored ones as a value. Both then pass the same list check.
    const names = sent.mealNames === null ? known('mealNames') : parseJson(sent.mealNames);
    const mealNames = list(text)(names, 'mealNames');
    // An empty list of meal names gives way to the default names, and an empty stored time zone to
    // UTC. Languages are split at commas: 'de,en' becomes 'de' and 'en'.
    const history: HistoryImport = {
      file,
      source,
      mealNames: mealNames.length ? mealNames : settingTable.mealNames.fallback,
      shownNames: list(text)(parseJson(sent.shownNames ?? '[]'), 'shownNames'),
      timezone: sent.timezone ?? String(known('timezone') || 'UTC'),
      dateFormat: sent.dateFormat ?? String(known('dateFormat')),
      languages: (sent.languages ?? '').split(','),
    };
    return { ...history, onDuplicate: sent.onDuplicate ?? 'skip' };
  }

  return new Hono<Env>()
    .post('/preview', async (c) =>
      c.json(await previewHistory(context, c.get('owner'), await readForm(c))),
    )
    .post('/commit', async (c) =>
      c.json(await importHistory(context, c.get('owner'), await readForm(c))),
    );
}
