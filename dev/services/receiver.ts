import { Hono } from 'hono';
import { Webhook } from 'standardwebhooks';

export const WEBHOOK_SECRET = 'porridge';

/** How each address answers. All of them check signatures, and some fail before they answer. */
const manners: Record<string, (answer: () => Response) => Response | Promise<Response>> = {
  slow: (answer) => new Promise((resolve) => setTimeout(() => resolve(answer()), 10_000).unref()),
  full: () => new Response('No room left', { status: 507 }),
};

/** Another program that webhooks tell what people log. `/messages` lists what has arrived. */
export function receiver() {
  const messages: unknown[] = [];
  const webhook = new Webhook(WEBHOOK_SECRET, { format: 'raw' });
  return new Hono()
    .get('/messages', (c) => c.json(messages))
    .post('/:manner?', async (c) => {
      const body = await c.req.text();
      try {
        messages.push(webhook.verify(body, c.req.header()));
      } catch (error) {
        return c.json({ error: (error as Error).message }, 401);
      }
      const answer = () => c.body(null, 204);
      return (manners[c.req.param('manner') ?? ''] ?? ((now) => now()))(answer);
    });
}
