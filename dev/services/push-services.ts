/*
 * Takes in notifications through three HTTP interfaces and keeps them in one list that `/messages`
 * returns. Each of the three checks the request in its own way, then reduces it to title, message
 * and priority and hands these to `keep`. The list belongs to one call of `pushServices`, so a new
 * app starts empty.
 */
import { Hono } from 'hono';

export const GOTIFY_TOKEN = 'gotify-token';
/** The key under which somebody has saved their addresses on Apprise's own page. */
export const APPRISE_KEY = 'kitchen';
export const NTFY_TOKEN = 'tk_porridge';

interface Pushed {
  title: string;
  message: string;
  priority: number;
}

/** Reads a title as ntfy does. Letters that no header can contain are encoded as in mails. */
const titleOf = (header = '') =>
  header.replace(/=\?UTF-8\?B\?([^?]*)\?=/gi, (_, text) => Buffer.from(text, 'base64').toString());

/** Stand-ins for the services that carry messages to devices. `/messages` lists what has arrived. */
export function pushServices() {
  const messages: (Pushed & { service: string })[] = [];
  // `push` returns the new length, which serves as the id: the first message gets 1, and the three
  // services share the count.
  const keep = (service: string, { title, message, priority }: Pushed) =>
    messages.push({ service, title, message, priority });

  return new Hono()
    .get('/messages', (c) => c.json(messages))
    .post('/gotify/message', async (c) => {
      // A token in the query wins over the header, even an empty one.
      const token = c.req.query('token') ?? c.req.header('x-gotify-key');
      if (token !== GOTIFY_TOKEN)
        return c.json(
          {
            error: 'Unauthorized',
            errorCode: 401,
            errorDescription: 'you need to provide a valid access token',
          },
          401,
        );
      const sent = await c.req.json();
      if (!sent.message)
        return c.json(
          {
            error: 'Bad Request',
            errorCode: 400,
            errorDescription: "Field 'message' is required",
          },
          400,
        );
      const id = keep('gotify', sent);
      return c.json({ id, appid: 1, date: new Date().toISOString() });
    })
    .post('/ntfy/:topic', async (c) => {
      const topic = c.req.param('topic');
      if (!/^[\w-]{1,64}$/.test(topic))
        return c.json({ code: 40401, http: 404, error: 'page not found' }, 404);
      // Senders without this header are let in, and only a wrong token is refused.
      const access = c.req.header('authorization');
      if (access && access !== `Bearer ${NTFY_TOKEN}`)
        return c.json({ code: 40101, http: 401, error: 'unauthorized' }, 401);
      const message = await c.req.text();
      const title = titleOf(c.req.header('title'));
      const priority = Number(c.req.header('priority') ?? 3);
      // Negated so that NaN is refused as well: `high` as priority fails both comparisons.
      if (!(priority >= 1 && priority <= 5))
        return c.json({ code: 40007, http: 400, error: 'invalid request: priority invalid' }, 400);
      const id = String(keep('ntfy', { title, message, priority }));
      return c.json({ id, event: 'message', topic, title, message });
    })
    .post('/apprise/notify/:key?', async (c) => {
      const { title, body, type } = await c.req.json();
      if (!body) return c.json({ error: 'Bad FORM Payload provided' }, 400);
      // This server knows no addresses but those.
      if (c.req.param('key') !== APPRISE_KEY) return c.body(null, 204);
      // A warning is kept with 7 and every other type, also a missing one, with 5.
      keep('apprise', { title, message: body, priority: type === 'warning' ? 7 : 5 });
      return c.json({ error: null });
    });
}
