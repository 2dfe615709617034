/*
 * Sends a letter through port 465 to a local mail server that listens elsewhere. Both ways of
 * connecting are redirected, so the settings can keep the port that makes `sendLetter` encrypt
 * from the first byte.
 */
import net from 'node:net';
import tls from 'node:tls';
import { expect, test, vi } from 'vitest';
import { MAIL_PASSWORD, mailServer } from '../dev/services/mail';
import { sendLetter } from './mail';

const letter = { to: 'ada@example.org', subject: 'Hello', text: 'Breakfast' };

test('a letter leaves through port 465 with and without "TLS"', async () => {
  const { port, letters, close } = await mailServer({ secure: true });
  // Only the system's administrator may listen on port 465.
  for (const way of [net, tls]) {
    // The real function is kept before the spy takes its place, because `lead` would otherwise
    // call itself without end. Ports other than 465 pass through unchanged.
    const connect = way.connect as (options: object, then: () => void) => net.Socket;
    const lead = (options: { port: number }, then: () => void) =>
      connect({ ...options, port: options.port === 465 ? port : options.port }, then);
    vi.spyOn(way, 'connect').mockImplementation(lead as never);
  }
  const settings = {
    smtp_host: '127.0.0.1',
    smtp_port: '465',
    smtp_secure: 'false',
    smtp_user: 'zelvora',
    smtp_pass: MAIL_PASSWORD,
    smtp_from: 'food@example.org',
  };
  await sendLetter(settings, letter);
  expect(letters).toMatchObject([{ to: [letter.to], encrypted: true, user: 'zelvora' }]);
  // With "TLS" the server also has to prove who it is, and this one can't.
  await expect(sendLetter({ ...settings, smtp_secure: 'true' }, letter)).rejects.toMatchObject({
    message: expect.stringContaining('certificate'),
  });
  await close();
});
