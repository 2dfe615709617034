import { createMiddleware } from 'hono/factory';
import type { HTTPException } from 'hono/http-exception';
import { isMailAddress } from '@/domain/addresses';
import type { Account } from './accounts';
import type { Context, Env } from './context';
import { answerOf, refuse, text, type Reader } from './input';
import type { OneTimeLinkKind } from './one-time-links';
import { isOnThisDevice, isOwnPage, originOf } from './session';
import { voiceIn } from './texts';

const ADDRESS = 'address';
/** The address that the request itself showed when `ADDRESS` was stored. */
const CALLED = 'called';

export const mailAddress: Reader<string> = (value, name) => {
  const typed = text(value, name).trim();
  return isMailAddress(typed) ? typed : refuse('server.no_mail_address');
};

/**
 * Stores the address that an administrator has used last, because the links in letters lead there.
 * The address of the request that asks for a letter can't be trusted: an attacker could make one
 * up, and the link with its secret token would lead there.
 */
export function rememberAddress({ basePath, config }: Context) {
  const isLocal = (address: string) => isOnThisDevice(new URL(address).host);
  return createMiddleware<Env>(async (c, next) => {
    if (c.get('session')?.account.role === 'admin') {
      const known = config.get(ADDRESS);
      const called = originOf(c) + basePath;
      // Behind a proxy the request may show another address. The `Origin` of a write is what the browser shows.
      const origin = isOwnPage(c) ? c.req.header('origin') : undefined;
      const address = URL.canParse(origin ?? '') ? origin + basePath : called;
      const isNews = address !== known && (address !== called || called !== config.get(CALLED));
      // People on the server's own machine may use "localhost", which is another machine to
      // everybody else.
      if (isNews && (!known || isLocal(known) || !isLocal(address))) {
        config.set(ADDRESS, address);
        config.set(CALLED, called);
      }
    }
    await next();
  });
}

const PAGES: Record<OneTimeLinkKind, string> = { invite: 'accept-invite', reset: 'reset-password' };

/** Sends letters with links that let people in. */
export class Letters {
  constructor(
    readonly context: Pick<Context, 'accounts' | 'config' | 'links' | 'mail' | 'settings'>,
  ) {}

  #address = (): string =>
    this.context.config.get(ADDRESS) ?? refuse('server.address_unknown', 409);

  #link(...[kind, purpose]: Parameters<Context['links']['make']>): string {
    return `${this.#address()}/#/${PAGES[kind]}?token=${this.context.links.make(kind, purpose)}`;
  }

  #voiceOf = (account: number) => voiceIn(this.context.settings.language(account));

  /**
   * Refuses if this server can't send links at all. This doesn't depend on the address, so it tells
   * nobody who has an account.
   */
  checkReady(): void {
    if (!this.context.mail.isReady()) refuse('server.no_mail', 409);
    this.#address();
  }

  /** Sends a letter for each account that has this address. */
  async sendResets(address: string): Promise<void> {
    for (const { id, username, email } of this.context.accounts.all()) {
      if (!email || email.toLowerCase() !== address.toLowerCase()) continue;
      const { say } = this.#voiceOf(id);
      const link = this.#link('reset', { account: id });
      await this.context.mail.send({
        to: email,
        subject: say('letters.reset.subject'),
        text: say('letters.reset.text', { username, link }),
      });
    }
  }

  /**
   * Invites somebody in the language of the person who invites, because theirs isn't known yet. If no letter
   * can be sent, the answer has the link, which can be handed on some other way.
   */
  async invite(by: Account, role: Account['role'], email: string | null) {
    const inviteUrl = this.#link('invite', { role, email });
    if (!email || !this.context.mail.isReady()) return { sent: false, inviteUrl };
    const { say } = this.#voiceOf(by.id);
    const name = by.nickname || by.full_name || by.username;
    const letter = {
      to: email,
      subject: say('letters.invitation.subject', { name }),
      text: say('letters.invitation.text', { name, link: inviteUrl }),
    };
    try {
      await this.context.mail.send(letter);
      return { sent: true };
    } catch (error) {
      return { sent: false, inviteUrl, ...answerOf(error as HTTPException) };
    }
  }
}
