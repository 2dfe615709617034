/*
 * Reads, changes and erases the owner's settings, and answers requests about push messages and
 * celebrations. Changes are made inside sql.write with a clock derived from the request and a new
 * tick.
 */
import { Hono } from 'hono';
import { PUSH_SERVICE_IDS } from '@/domain/push-services';
import { claimMessage } from '../claims';
import type { Context, Env } from '../context';
import { readAll, anything, bodyOf, date, maybe, oneOf, record, text, whole } from '../input';
import { sendPush } from '../push-message';
import { refusesPush } from '../push-refusals';
import { clockOfRequest } from '../times';

export function settings(context: Context) {
  const { settings, sql } = context;
  return new Hono<Env>()
    .get('/', (c) => c.json(settings.forDevice(c.get('owner'))))
    .put('/', async (c) => {
      const change = readAll(await bodyOf(c), { key: text, value: anything });
      sql.write(() => settings.put(c.get('owner'), change, clockOfRequest(c, sql.tick())));
      return c.json({ ok: true });
    })
    .put('/bulk', async (c) => {
      const changes = readAll(await bodyOf(c), { settings: record }).settings;
      sql.write(() => {
        // One clock serves the whole loop, so settings that are sent together carry the same time.
        const clock = clockOfRequest(c, sql.tick());
        for (const [key, value] of Object.entries(changes))
          settings.put(c.get('owner'), { key, value }, clock);
      });
      return c.json({ ok: true });
    })
    .delete('/', (c) => {
      // Erasing takes the tick alone and not, as the changes above do, the clock of the request.
      sql.write(() => settings.erase(c.get('owner'), sql.tick()));
      return c.json({ ok: true });
    })
    .get('/push-state', (c) => c.json({ refused: refusesPush(context, c.get('owner')) }))
    .post('/push-test', async (c) => {
      // The service only selects where to send; the remaining fields form the message.
      const { service, ...message } = readAll(await bodyOf(c), {
        service: oneOf(...PUSH_SERVICE_IDS),
        title: text,
        message: text,
        priority: whole,
      });
      const owner = c.get('owner');
      // The owner's stored settings are used, so a test shows what has been saved and not what is
      // still being typed.
      await sendPush(context, { owner, service, settings: settings.all(owner) }, message);
      return c.json({ ok: true });
    })
    .post('/claim-celebration', async (c) => {
      const { key, date: day } = readAll(await bodyOf(c), { key: text, date: maybe(date) });
      return c.json({ fired: claimMessage(context, c.get('owner'), key, day ?? undefined) });
    });
}
