/*
 * Starts three things for development: the outside services, Vite on the public port, and the
 * app's server on a free port behind it. The browser talks to Vite, which passes `/api` and
 * `/uploads` on to the server. The services come first, because the page's configuration and the
 * server's environment need their addresses.
 */
import { spawn } from 'node:child_process';
import { createServer as createSocket, type AddressInfo } from 'node:net';
import { createServer } from 'vite';
import { pause } from '@/platform/pause';
import { serveServices } from '../dev/services';

/**
 * `npm run dev` serves the page with hot reload. The server behind it starts again when its files
 * change.
 */
const port = Number(process.env.PORT ?? 4280);

/**
 * Port 0 lets the system choose. The socket is closed before the number is returned, so that the
 * server can listen there.
 */
function freePort(): Promise<number> {
  return new Promise((resolve, reject) => {
    const socket = createSocket().on('error', reject);
    socket.listen(0, '127.0.0.1', () => {
      const { port } = socket.address() as AddressInfo;
      socket.close(() => resolve(port));
    });
  });
}

const behind = await freePort();
const outside = await serveServices();
const config = JSON.stringify({ services: outside.addresses });
const redirects = JSON.stringify([`http://localhost:${port}/api/auth/oidc/callback/`]);
await fetch(`${outside.url}/keycloak/redirects`, { method: 'PUT', body: redirects });
const target = `http://127.0.0.1:${behind}`;
const vite = await createServer({
  logLevel: 'warn',
  plugins: [
    {
      name: 'configuration',
      // The script goes first in the head, so the configuration is set before later scripts run.
      transformIndexHtml: (html) =>
        html.replace('<head>', `<head><script>window.__ZV_CONFIG__=${config}</script>`),
    },
  ],
  server: {
    port,
    strictPort: true,
    host: process.env.HOST ?? 'localhost',
    watch: { ignored: ['.tmp', 'data', 'dist', 'test-results'].map((name) => `**/${name}/**`) },
    // The server leads people back to the address that they came from.
    proxy: { '/api': { target }, '/uploads': { target } },
  },
});
try {
  await vite.listen();
} catch (error) {
  console.error(`${(error as Error).message}: choose another one with PORT=…`);
  process.exit(1);
}

/**
 * Order matters in `env`: the shell may override `WEBHOOKS_ENABLED`, but not the last three. With
 * PORT=5000 Vite takes 5000, and the server still gets the free port.
 */
const server = spawn(
  process.execPath,
  ['node_modules/tsx/dist/cli.mjs', 'watch', '--clear-screen=false', 'server/main.ts'],
  {
    stdio: ['ignore', 'ignore', 'inherit'],
    env: {
      WEBHOOKS_ENABLED: '1',
      ...process.env,
      PORT: String(behind),
      HOST: '127.0.0.1',
      SERVICES_URL: outside.url,
    },
  },
);
process.on('exit', () => server.kill());
// An exit handler doesn't run when a signal ends the process, so Ctrl+C exits explicitly and the
// server is stopped, too.
process.on('SIGINT', () => process.exit(130));
// Until the server listens, `fetch` rejects and gives null. Any answer ends the wait, whatever its
// status.
while (!(await fetch(`${target}/api/health`).catch(() => null))) await pause(100);
console.log(`Zelvora is on http://localhost:${port}`);
console.log(`Letters sent to 127.0.0.1:${outside.mail.port} are on ${outside.url}/mail`);
console.log(`Access to watches and scales is taken away on ${outside.url}/withings/account`);
console.log(
  `Webhooks sent to ${outside.url}/receiver/open are on ${outside.url}/receiver/messages`,
);
