import { once } from 'node:events';
import { connect, createServer, type AddressInfo, type Socket } from 'node:net';
import { pause } from '@/platform/pause';

const until = (moment: number) => pause(Math.max(0, moment - performance.now()));

/** In bytes. After this much, another connection has its turn. */
const PIECE = 4096;
const KILOBITS_PER_SECOND = 1600;
/** In milliseconds. No answer arrives sooner. */
const ROUND_TRIP = 150;

/**
 * Makes a slow line to a server on this machine, for the page and for its worker. What browsers
 * themselves offer for this leaves the worker out.
 */
export async function slowLine(url: string) {
  const { port } = new URL(url);
  const open = new Set<Socket>();
  let isFreeAt = 0;
  let received = 0;

  /** Sends some bytes and resolves when they have arrived. All connections share the line. */
  async function send(bytes: number): Promise<void> {
    isFreeAt = Math.max(isFreeAt, performance.now()) + (bytes * 8) / KILOBITS_PER_SECOND;
    await until(isFreeAt);
    received += bytes;
  }

  async function carry(from: Socket, to: Socket, isAnswer: boolean): Promise<void> {
    // Before the first request a connection is made, which takes another round trip.
    const isMade = performance.now() + (isAnswer ? 0 : ROUND_TRIP);
    let written: Promise<unknown> = Promise.resolve();
    for await (const chunk of from as AsyncIterable<Buffer>)
      for (let start = 0; start < chunk.length; start += PIECE) {
        const piece = chunk.subarray(start, start + PIECE);
        if (isAnswer) await send(piece.length);
        const arrives = Math.max(performance.now(), isMade) + ROUND_TRIP / 2;
        written = written.then(() => until(arrives)).then(() => to.write(piece));
      }
    await written;
  }

  const server = createServer((browser) => {
    const site = connect(Number(port), '127.0.0.1');
    for (const socket of [browser, site]) {
      open.add(socket);
      socket.on('error', () => {}).on('close', () => open.delete(socket));
    }
    const end = () => [browser, site].forEach((socket) => socket.destroy());
    carry(browser, site, false).then(end, end);
    carry(site, browser, true).then(end, end);
  });
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  return {
    url: `http://localhost:${(server.address() as AddressInfo).port}`,
    received: () => received,
    /** Cuts the line. From now on nobody reaches the server. */
    cut(): void {
      server.close();
      for (const socket of open) socket.destroy();
    },
  };
}
