import { Hono } from 'hono';

export const GOTIFY_TOKEN = 'gotify-token';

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
  const keep = (service: string, { title, message, priority }: Pushed) =>
    messages.push({ service, title, message, priority });

  return new Hono()
    .get('/messages', (c) => c.json(messages))
    .post('/gotify/message', async (c) => {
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
      const id = keep('gotify', await c.req.json());
      return c.json({ id, appid: 1, date: new Date().toISOString() });
    })
    .post('/ntfy/:topic', async (c) => {
      const message = await c.req.text();
      const title = titleOf(c.req.header('title'));
      const priority = Number(c.req.header('priority') ?? 3);
      if (!(priority >= 1 && priority <= 5))
        return c.json({ code: 40007, http: 400, error: 'invalid request: priority invalid' }, 400);
      const id = String(keep('ntfy', { title, message, priority }));
      return c.json({ id, event: 'message', topic: c.req.param('topic'), title, message });
    })
    .post('/apprise/notify', async (c) => {
      const { title, body, type } = await c.req.json();
      if (!body) return c.json({ error: 'Bad FORM Payload provided' }, 400);
      keep('apprise', { title, message: body, priority: type === 'warning' ? 7 : 5 });
      return c.json({ error: null });
    });
}
