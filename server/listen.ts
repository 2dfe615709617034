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

/**
 * Returns the name by which this computer reaches the server. 0.0.0.0 and :: stand for all of its
 * addresses.
 */
function nameFor(host: string): string {
  if (['127.0.0.1', '0.0.0.0', '::', '::1'].includes(host)) return 'localhost';
  return isIPv6(host) ? `[${host}]` : host;
}

/** Starts the server. With port 0 the system chooses a free one. */
export async function listen(app: Hono, port: number, host: string): Promise<Listening> {
  const server = createServer(getRequestListener(app.fetch, { errorHandler: answerError }));
  // Uploading a backup over a slow line may take hours.
  server.requestTimeout = 0;
  // Proxies reuse a connection for a minute. If the server had just closed it, the request would be
  // lost.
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

/**
 * In milliseconds. A host gives programs a few seconds to end, and open requests are answered
 * within this time.
 */
const LAST_ANSWERS = 700;

/**
 * Ends the program when its host says so. As the first process of a container it would otherwise
 * ignore the signal, and would be killed in the middle of a request.
 */
export function endWhenAsked({ server }: Listening, finish: () => void): void {
  const end = () => {
    // This ends each connection with its next answer. Otherwise a client that sends one request
    // after the other would be cut off in the middle of one.
    server.prependListener('request', (_, response) => response.setHeader('Connection', 'close'));
    setTimeout(() => server.closeAllConnections(), LAST_ANSWERS).unref();
    server.close(() => {
      finish();
      process.exit(0);
    });
    // Clients keep a connection open even after their last answer.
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

/** If the start fails, this says why in one sentence and ends the program. */
export async function orExit<Started>(starting: Promise<Started>): Promise<Started> {
  try {
    return await starting;
  } catch (error) {
    console.error(reasonOf(error as Error));
    return process.exit(1);
  }
}
