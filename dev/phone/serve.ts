/*
 * Serves the built page on the local machine together with a script that makes it believe it runs
 * in a native shell. The page receives a key, the plugins and the stored data, and then talks to
 * the `Phone` over a WebSocket that needs this key. One socket is the current one: a newer page
 * takes over, and the older one is told why it must leave. `connect` passes messages between the
 * two.
 */
import { randomBytes } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import type { Socket } from 'node:net';
import { Hono } from 'hono';
import { getMimeType } from 'hono/utils/mime';
import { WebSocketServer, type WebSocket } from 'ws';
import type { Services } from '@/domain/services';
import { listen } from '../../server/listen';
import { builtPage, servePage } from '../../server/page';
import type { PageStart, ToPage, ToPhone } from './bridge';
import { Phone } from './phone';

const shell = readFileSync(new URL('shell.js', import.meta.url), 'utf8');

export interface ServedPhone {
  phone: Phone;
  url: string;
  /** Switches the phone off at once. Nothing that is under way is finished. */
  close(): Promise<void>;
}

/** Switches on the phone of this folder and serves the built page as it runs there. */
export async function servePhone(
  folder: string,
  port = 0,
  services?: Services,
): Promise<ServedPhone> {
  const phone = new Phone(folder);
  // New at each start. The shell also uses it to notice that its session belongs to an earlier
  // run.
  const key = randomBytes(32).toString('hex');
  const config = JSON.stringify({ services });
  const app = new Hono();
  // Listening comes before the routes because port 0 lets the system choose, and `host` needs the
  // real number.
  const listening = await listen(app, port, '127.0.0.1');
  const host = `127.0.0.1:${listening.port}`;

  // Another site could let a name of its own lead to this address, and would then read what the
  // page is told.
  app.use(async (c, next) =>
    c.req.header('Host') === host ? next() : c.text(`The phone is on http://${host}`, 421),
  );
  app.get('/_capacitor_file_/*', async (c) => {
    // The slice keeps the leading slash: `/_capacitor_file_/data/a%20b.txt` becomes `/data/a
    // b.txt`.
    const path = decodeURIComponent(c.req.path.slice('/_capacitor_file_'.length));
    const content = await readFile(phone.file(path)).catch(() => null);
    if (!content) return c.notFound();
    c.header('Content-Type', getMimeType(path));
    c.header('Cross-Origin-Resource-Policy', 'same-origin');
    return c.body(new Uint8Array(content));
  });
  app.get('*', (c) => {
    const start: PageStart = {
      key,
      plugins: phone.headers,
      storage: Object.fromEntries(phone.localStorage),
      surroundings: phone.surroundings,
    };
    const json = JSON.stringify(start).replaceAll('<', '\\u003c');
    // The braces keep `phone` and the shell's constants out of the scope of the page's own
    // scripts.
    return servePage(
      builtPage(),
      `window.__ZV_CONFIG__=${config};{const phone=${json};${shell}}`,
    ).fetch(c.req.raw);
  });

  const sockets = new WebSocketServer({ noServer: true });
  let current: WebSocket | undefined;
  listening.server.on('upgrade', (request: IncomingMessage, stream: Socket, head: Buffer) => {
    // A browser names the origin of the page that connects, and the key is only in the page served
    // here. Both have to match.
    const own = request.headers.origin === `http://${host}` && request.url === `/_phone?key=${key}`;
    if (!own) return stream.destroy();
    sockets.handleUpgrade(request, stream, head, (socket) => {
      // Must come before `connect`, which points `phone.tell` to the new socket. Here it still
      // reaches the old page.
      if (current) phone.tell({ left: 'This phone is open in another tab.' });
      current = socket;
      connect(phone, socket);
      socket.on('close', () => {
        // A replaced socket closes after its successor has taken over, and must not report the new
        // page as gone.
        if (current !== socket) return;
        current = undefined;
        phone.pageLeft();
      });
    });
  });

  return {
    phone,
    url: `http://${host}`,
    async close() {
      for (const socket of sockets.clients) socket.terminate();
      phone.close();
      await listening.close();
    },
  };
}

/**
 * Ends what the previous page left behind, then makes this socket the one that the phone's news
 * goes to.
 */
function connect(phone: Phone, socket: WebSocket): void {
  const send = (message: ToPage) => socket.send(JSON.stringify(message));
  phone.pageLeft();
  phone.tell = (news) => {
    send(news);
    if ('left' in news) socket.close();
  };
  socket.on('message', (data) => {
    const message = JSON.parse(String(data)) as ToPhone;
    // Changes of the storage have no id and get no answer.
    if ('storage' in message) return phone.keep(message.storage);
    const { id } = message;
    // The result is already JSON, so it is put into the message as it is:
    // `{"id":"3","data":{"value":true}}`.
    phone
      .call(message, (json) => socket.send(`{"id":"${id}","data":${json}}`))
      .catch(({ message, code }) => send({ id, error: { message, code } }));
  });
}
