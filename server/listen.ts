import { createServer, type Server } from 'node:http';
import { isIPv6, type AddressInfo } from 'node:net';
import { getRequestListener, RequestError } from '@hono/node-server';
import type { Hono } from 'hono';

export interface Listening {
  url: string;
  port: number;
  server: Server;
  close(): Promise<void>;
}

/**
 * Answers requests that don't reach the app, such as those with an impossible address. Clients expect JSON
 * here, too.
 */
function answerError(error: unknown): Response {
  const headers = { 'X-Content-Type-Options': 'nosniff' };
  if (error instanceof RequestError)
    return Response.json({ error: error.message }, { status: 400, headers });
  console.error(error);
  return Response.json({ error: 'The server failed.' }, { status: 500, headers });
}

/** Where this computer reaches the server: 0.0.0.0 and :: stand for all of its addresses. */
function nameFor(host: string): string {
  if (['127.0.0.1', '0.0.0.0', '::', '::1'].includes(host)) return 'localhost';
  return isIPv6(host) ? `[${host}]` : host;
}

/** Port 0 takes any free one. */
export async function listen(app: Hono, port: number, host: string): Promise<Listening> {
  const server = createServer(getRequestListener(app.fetch, { errorHandler: answerError }));
  // A backup goes up over a slow line for as long as it takes.
  server.requestTimeout = 0;
  // Proxies use a connection again for a minute: one that had just been closed would cost the request.
  server.keepAliveTimeout = 65_000;
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, host, resolve);
  });
  const { port: taken } = server.address() as AddressInfo;
  return {
    url: `http://${nameFor(host)}:${taken}`,
    port: taken,
    server,
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve());
        server.closeAllConnections();
      }),
  };
}

/** A host gives its programs a few seconds; what is asked right now is answered in less than one. */
const LAST_ANSWERS = 700;

/**
 * Ends the program when its host says so. The first process of a container would not heed the signal by
 * itself, and would be killed in the middle of a request.
 */
export function endWhenAsked({ server }: Listening, finish: () => void): void {
  const end = () => {
    // A client that always has a next request would be cut off in the middle of one.
    server.prependListener('request', (_, response) => response.setHeader('Connection', 'close'));
    setTimeout(() => server.closeAllConnections(), LAST_ANSWERS).unref();
    server.close(() => {
      finish();
      process.exit(0);
    });
    // Clients keep a connection for later after their last answer, too.
    setInterval(() => server.closeIdleConnections(), 50).unref();
  };
  for (const signal of ['SIGTERM', 'SIGINT'] as const) process.once(signal, end);
}

export const listenOrExit = (app: Hono, port: number, host: string) =>
  orExit(listen(app, port, host));

function reasonOf({ code, port, message }: NodeJS.ErrnoException & { port?: number }): string {
  if (code === 'EADDRINUSE') return `Port ${port} is taken: choose another one with PORT=…`;
  if (['EADDRNOTAVAIL', 'ENOTFOUND', 'EAI_AGAIN'].includes(code ?? ''))
    return 'HOST takes an IP address of this machine, or 0.0.0.0 for all of them.';
  return `Could not start: ${message}`;
}

/** For the programs a person starts: what went wrong in one sentence. */
export async function orExit<Started>(starting: Promise<Started>): Promise<Started> {
  try {
    return await starting;
  } catch (error) {
    console.error(reasonOf(error as Error));
    return process.exit(1);
  }
}
