/*
 * Lets the signed-in person list, create, switch, test and remove their webhooks. The known events
 * come from `DAY_EVENTS`, which serves both for checking input and for describing the choice. The
 * handlers check the form of the input, and `Webhooks` does the rest, always for the owner of the
 * request.
 */
import { Hono } from 'hono';
import { DAY_EVENTS, type DayEventType } from '@/domain/day-events';
import type { Env } from '../context';
import {
  readAll,
  bodyOf,
  flag,
  idParam,
  list,
  maybe,
  oneOf,
  refuse,
  text,
  type Reader,
} from '../input';
import { say } from '../texts';
import { Webhooks } from '../webhooks';

const events = Object.keys(DAY_EVENTS) as DayEventType[];
/**
 * Made once when the module loads, so the descriptions are in English whatever language the person
 * uses.
 */
const descriptions = Object.fromEntries(events.map((type) => [type, say('en', DAY_EVENTS[type])]));

/**
 * Reads the address to which messages are sent. It may be in the home network or on this machine.
 */
const target: Reader<string> = (value, name) => {
  const typed = text(value, name).trim();
  // `new URL` throws on text that is no address, so `canParse` asks first and such text gets the
  // same refusal as a wrong protocol.
  const url = URL.canParse(typed) ? new URL(typed) : undefined;
  if (!url || !/^https?:$/.test(url.protocol)) return refuse('server.target_address');
  // `fetch` refuses such addresses.
  if (url.username || url.password) return refuse('server.target_with_password');
  // The trimmed text itself is kept, not the form that `URL` would give it.
  return typed;
};

/** Requests about webhooks, which tell other programs what an administrator logs. */
export const webhooks = (webhooks: Webhooks) =>
  new Hono<Env>()
    .get('/', (c) =>
      c.json({
        webhooks: webhooks.of(c.get('owner')),
        known_events: events,
        event_descriptions: descriptions,
        webhooks_enabled: Webhooks.areOn(),
      }),
    )
    .post('/', async (c) => {
      const asked = readAll(await bodyOf(c), {
        url: target,
        events: list(oneOf(...events)),
        secret: maybe(text),
      });
      // Without an event there would be nothing to tell the other program.
      if (!asked.events.length) refuse('server.event_needed');
      return c.json(webhooks.create(c.get('owner'), asked.url, asked.events, asked.secret?.trim()));
    })
    .put('/:id', async (c) => {
      const { enabled } = readAll(await bodyOf(c), { enabled: flag });
      return c.json({ webhook: webhooks.enable(c.get('owner'), idParam(c), !!enabled) });
    })
    .post('/:id/test', async (c) => c.json(await webhooks.test(c.get('owner'), idParam(c))))
    .delete('/:id', (c) => {
      webhooks.remove(c.get('owner'), idParam(c));
      return c.json({ ok: true });
    });
