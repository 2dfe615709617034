import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test, vi } from 'vitest';
import { request } from './request';

async function serverThat(answer: (response: ServerResponse) => void): Promise<string> {
  const server = createServer((_, response) => answer(response));
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => void server.close().closeAllConnections());
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

test('a long answer over a slow line takes its time; silence does not', async () => {
  vi.stubGlobal('localStorage', { getItem: () => null });
  const slow = await serverThat((response) => {
    const pieces = [...'[1,2,3,4]'];
    const timer = setInterval(() => {
      const piece = pieces.shift();
      if (piece) return response.write(piece);
      clearInterval(timer);
      response.end();
    }, 100);
  });
  expect(await request('GET', '/', { server: slow, timeout: 600 })).toEqual([1, 2, 3, 4]);

  const stuck = await serverThat((response) => response.write('[1,'));
  await expect(request('GET', '/', { server: stuck, timeout: 100 })).rejects.toMatchObject({
    message: 'The server did not answer in time.',
    offline: true,
  });
});
