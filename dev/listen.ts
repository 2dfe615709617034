/*
 * Starts a Hono app on a Node server and hands back its address and a way to stop it. `listen`
 * rejects when the port can't be had; `listenOrExit` turns that into a message and ends the
 * process.
 */
import type { AddressInfo } from 'node:net';
import { createAdaptorServer, type ServerType } from '@hono/node-server';
import type { Hono } from 'hono';

export interface Listening {
  url: string;
  server: ServerType;
  close(): Promise<void>;
}

/** Port 0 takes any free one. */
export async function listen(app: Hono, port: number, host: string): Promise<Listening> {
  const server = createAdaptorServer({ fetch: app.fetch });
  await new Promise<void>((resolve, reject) => {
    // A port in use is reported as an event, so without this the promise would never settle.
    server.once('error', reject);
    server.listen(port, host, resolve);
  });
  // Asked of the server, because with port 0 the system chooses the number.
  const { port: taken } = server.address() as AddressInfo;
  return {
    url: `http://${host === '127.0.0.1' ? 'localhost' : host}:${taken}`,
    server,
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve());
        // `close` waits for open connections, so a kept-alive one could hold up the promise.
        if ('closeAllConnections' in server) server.closeAllConnections();
      }),
  };
}

/** For the programs a person starts: what went wrong in one sentence. */
export async function listenOrExit(app: Hono, port: number, host: string): Promise<Listening> {
  try {
    return await listen(app, port, host);
  } catch (error) {
    const taken = (error as NodeJS.ErrnoException).code === 'EADDRINUSE';
    console.error(
      taken
        ? `Port ${port} is taken: choose another one with PORT=…`
        : `Could not listen on ${host}:${port}: ${(error as Error).message}`,
    );
    return process.exit(1);
  }
}
