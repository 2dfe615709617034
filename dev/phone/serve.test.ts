/*
 * Serves a phone from a temporary folder and tries to reach it with right and wrong credentials.
 * The key is read from the page's own script, as a browser would get it, and then used for the
 * sockets.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import WebSocket from 'ws';
import { servePhone } from './serve';

test('only the phone’s own page can reach it', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'zelvora-phone-'));
  writeFileSync(join(folder, 'index.html'), '<head></head>');
  vi.stubEnv('DIST_DIR', folder);
  const { url, phone, close } = await servePhone(folder);
  onTestFinished(async () => {
    await close();
    vi.unstubAllEnvs();
    rmSync(folder, { recursive: true });
  });
  // `</script>` could end the script that carries the storage, and `$&` has a meaning in
  // replacement texts. Both must arrive unchanged.
  phone.localStorage.set('note', '</script>$&');

  const html = await (await fetch(url)).text();
  expect(html.match(/<\/script>/g)).toHaveLength(1);
  // Relies on shell.js beginning with a `//` comment, which marks where the JSON ends.
  const start = JSON.parse(/const phone=(.*?);\n?\/\//s.exec(html)![1]!);
  expect(start.storage).toEqual({ note: '</script>$&' });

  const connect = (key: string, origin: string) =>
    new Promise((resolve) => {
      const socket = new WebSocket(`${url.replace('http', 'ws')}/_phone?key=${key}`, { origin });
      socket.on('open', () => resolve('open'));
      socket.on('error', () => resolve('refused'));
    });
  expect(await connect(start.key, url)).toBe('open');
  expect(await connect(start.key, 'http://stranger.example')).toBe('refused');
  expect(await connect('x', url)).toBe('refused');

  const status = await new Promise((resolve) =>
    request(url, { headers: { Host: 'stranger.example' } }, (answer) => {
      answer.resume();
      resolve(answer.statusCode);
    }).end(),
  );
  expect(status).toBe(421);
});
