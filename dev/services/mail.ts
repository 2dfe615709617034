import type { AddressInfo } from 'node:net';
import { Hono } from 'hono';
import { simpleParser } from 'mailparser';
import { SMTPServer } from 'smtp-server';

export interface ReceivedLetter {
  /** The recipients that the sender has named to the mail server, whatever the letter says. */
  to: string[];
  from: string;
  subject: string;
  text: string;
  encrypted: boolean;
  /** Who signed in to send it. */
  user?: string;
}
export const MAIL_PASSWORD = 'letters';

/**
 * A mail server that keeps its letters. It offers encryption with a certificate that nobody
 * trusts. With `secure` it speaks as on port 465, where a connection is encrypted from its first byte.
 */
export async function mailServer({ secure = false } = {}) {
  const letters: ReceivedLetter[] = [];
  const server = new SMTPServer({
    secure,
    // Otherwise it warns of its certificate, which comes with the package.
    logger: false,
    authOptional: true,
    onAuth({ username, password }, _, answer) {
      if (password === MAIL_PASSWORD) answer(null, { user: username });
      else answer(new Error('Authentication failed'));
    },
    onData(stream, { envelope, secure, user }, answer) {
      simpleParser(stream).then(({ from, subject = '', text = '' }) => {
        letters.push({
          to: envelope.rcptTo.map(({ address }) => address),
          from: from?.text ?? '',
          subject,
          text,
          encrypted: secure,
          user: user ? String(user) : undefined,
        });
        answer();
      }, answer);
    },
  });
  // A client that hangs up in the middle must not end this server.
  server.on('error', () => {});
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  return {
    letters,
    port: (server.server.address() as AddressInfo).port,
    close: () => new Promise<void>((resolve) => server.close(() => resolve())),
  };
}

/** Lists the letters that have arrived. */
export const inbox = (letters: ReceivedLetter[]) => new Hono().get('/', (c) => c.json(letters));
