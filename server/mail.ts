import { createTransport } from 'nodemailer';
import type { AppConfig, ConfigKey } from './app-config';
import { refuse } from './input';

export interface Letter {
  to: string;
  subject: string;
  text: string;
}
type MailKey = Extract<ConfigKey, `smtp_${string}`>;
export type MailSettings = Record<MailKey, string>;

/**
 * In milliseconds. If a mail server is silent for this long, the letter has failed. The person who
 * waits for it hasn't given up on this server yet.
 */
const PATIENCE = 5000;
/**
 * On this port every connection is encrypted from its first byte, whatever the settings say. On all
 * others the encryption begins later.
 */
const ENCRYPTED_PORT = 465;

export const mailSettings = (config: AppConfig): MailSettings => ({
  smtp_host: config.value('smtp_host'),
  smtp_port: config.value('smtp_port'),
  smtp_secure: config.value('smtp_secure'),
  smtp_user: config.value('smtp_user'),
  smtp_pass: config.value('smtp_pass'),
  smtp_from: config.value('smtp_from'),
});

/** Reads a sender such as "Zelvora <food@example.org>", or the address alone. */
export function senderIn(text: string) {
  const [, name = '', address] =
    /^(?:"?([^"<>]*?)"?\s*<)?([^\s<>@]+@[^\s<>@]+?)>?$/.exec(text) ?? [];
  return address ? { name: name || 'Zelvora', address } : undefined;
}

/** Sends a letter. If this fails, the error has the mail server's own words. */
export async function sendLetter(
  settings: MailSettings,
  { to, subject, text }: Letter,
  patience = PATIENCE,
): Promise<void> {
  const port = Number(settings.smtp_port);
  const isEncrypted = settings.smtp_secure === 'true';
  const from = senderIn(settings.smtp_from) ?? refuse('server.from_address');
  const transport = createTransport({
    host: settings.smtp_host,
    port,
    secure: port === ENCRYPTED_PORT,
    requireTLS: isEncrypted,
    // An encrypted connection to an unknown server is still better than a readable one.
    tls: isEncrypted ? undefined : { rejectUnauthorized: false },
    auth: settings.smtp_user ? { user: settings.smtp_user, pass: settings.smtp_pass } : undefined,
    dnsTimeout: PATIENCE,
    connectionTimeout: PATIENCE,
    greetingTimeout: PATIENCE,
    socketTimeout: patience,
  });
  try {
    // The name and the address are separate, because a text with a comma would be two recipients.
    await transport.sendMail({ from, to: { name: '', address: to }, subject, text });
  } catch (error) {
    refuse('server.mail_server_said', 502, {
      smtp_host: settings.smtp_host,
      message: (error as Error).message,
    });
  }
}

/** Sends letters through the mail server that the settings name. */
export class Mail {
  constructor(readonly config: AppConfig) {}

  isReady(): boolean {
    const { smtp_host, smtp_from } = mailSettings(this.config);
    return !!smtp_host && !!smtp_from;
  }
  send = (letter: Letter, patience?: number): Promise<void> =>
    sendLetter(mailSettings(this.config), letter, patience);
}
