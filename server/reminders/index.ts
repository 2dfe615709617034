import { MINUTE, SECOND } from '@/domain/lengths-of-time';
import { readyService } from '@/domain/push-services';
import type { DateKey } from '@/domain/records';
import { remindersBetween, type Reminder } from '@/domain/reminders';
import { weightOn } from '@/domain/reminders/person';
import { weekLines } from '@/domain/reminders/week';
import { claimMessage } from '../claims';
import type { Context } from '../context';
import { sendPushOnce } from '../push-message';
import { News } from './news';
import { personOf, settingsOf } from './person';
import { MOST_DELAY, Unsent } from './unsent';

/**
 * Some mail servers check a letter for minutes before they accept it. With a shorter time-out it would
 * count as failed and be sent again.
 */
const MAIL_PATIENCE = 5 * MINUTE;
const SERVED = 'reminders_served';

/** The settings with which people turn messages on. */
const SWITCHES = [
  'notifWaterReminders',
  'notifMealReminders',
  'notifWeighIn',
  'notifBedtime',
  'notifWeeklySummary',
  'fastingEnabled',
];

interface Span {
  /** Reminders that were due up to this time are done, in milliseconds. */
  since: number;
  minute: number;
  /** Whether an earlier message still has to be sent. */
  isBehind: boolean;
}

/** Reminds people through their push services, also with all their devices off. */
export class Reminders {
  /** The last minute whose reminders are sent. */
  #served: number | undefined;
  /** Messages that no push or mail server has accepted yet. */
  readonly #unsent: Unsent;
  /** The messages that are being sent at the moment. */
  readonly #underWay = new Set<string>();
  readonly #news: News;

  /** `weigh` reads today from somebody's scale. */
  constructor(
    private readonly context: Context,
    private readonly weigh: (owner: number) => Promise<void>,
  ) {
    this.#unsent = new Unsent(context.config, 'reminders_unsent');
    this.#news = new News(context);
    if (!context.keepsTime) return;
    const look = () => {
      try {
        this.keepTime();
      } catch (error) {
        // An error here, such as a full disk, must not stop the server.
        console.error('[reminders]', error);
      }
    };
    // More often than each minute: lunch is at 12:00, not shortly before 12:01.
    setInterval(look, 10 * SECOND).unref();
  }

  /** Sends what has become due with the minute that began last. */
  keepTime(now = Date.now()): void {
    if (!this.context.sql.database.isOpen) return;
    const minute = now - (now % MINUTE);
    const since = this.#lastServed(minute);
    if (since >= minute) return;
    this.#served = minute;
    const isBehind = this.#unsent.list(minute).length > 0;
    this.#news.tellMissed(minute);
    const people = this.#people();
    // Nobody's disk should wake up each minute for nothing.
    if (people.length) this.context.config.set(SERVED, String(minute));
    for (const owner of people)
      try {
        this.#remind(owner, { since, minute, isBehind });
      } catch (error) {
        // One person's settings must not hold the others up.
        console.error('[reminders]', error);
      }
  }

  #lastServed(minute: number): number {
    const last = this.#served ?? Number(this.context.config.get(SERVED) ?? NaN);
    // A machine's clock that was set back a little catches up first. Set back by far, it begins anew.
    const isKnown = last <= minute + MOST_DELAY;
    return isKnown ? Math.max(last, minute - MOST_DELAY - 1) : minute - MINUTE;
  }

  #people = (): number[] =>
    this.context.sql
      .all<{ owner: number }>(
        `SELECT DISTINCT owner FROM settings WHERE deleted_at IS NULL
         AND (value = 'true' AND key IN (SELECT value FROM json_each(?)) OR key = 'reminders')`,
        JSON.stringify(SWITCHES),
      )
      .map(({ owner }) => owner);

  #remind(owner: number, { since, minute, isBehind }: Span): void {
    const { accounts, mail } = this.context;
    const wishes = settingsOf(this.context, owner);
    const service = readyService(wishes);
    const account = wishes.notifWeeklySummary && mail.isReady() ? accounts.get(owner) : undefined;
    if (!service && !account?.email) return;

    const person = personOf(this.context, owner, wishes);
    const send = (reminder: Reminder, way: string, work: () => Promise<void>) => {
      const { kind, name, date, at } = reminder;
      const key = [owner, way, date, name].join(' ');
      const isNext = at > since;
      // A fast reaches its goal again if its start is corrected. If the server learns of it late, its goal
      // may lie before `since`.
      const isFirst =
        (isNext || kind === 'fast') && claimMessage(this.context, owner, `${way} ${name}`, date);
      const isDue = isFirst || (isNext && kind === 'fast') || this.#unsent.has(key);
      if (isDue) void this.#send(key, at, work);
    };
    const early = minute - MOST_DELAY - 1;
    // The server may have learnt of a fast up to a minute ago.
    const fastsAfter = early - MINUTE;
    for (const reminder of remindersBetween(isBehind ? early : since, minute, person, fastsAfter)) {
      const { title, body, kind, date } = reminder;
      if (service)
        send(reminder, 'push', async () => {
          if (kind === 'weighIn' && (await this.#isWeighed(owner, date))) return;
          const to = { owner, service, settings: { ...wishes } };
          await sendPushOnce(this.context, to, { title, message: body, priority: 5 });
        });
      if (kind !== 'week' || !account?.email) continue;
      const { email: to, nickname, full_name, username } = account;
      const text = person.voice.say('reminders.week.letter', {
        name: nickname || full_name || username,
        lines: weekLines(person, date).join('\n'),
      });
      send(reminder, 'mail', () => mail.send({ to, subject: title, text }, MAIL_PATIENCE));
    }
  }

  /** Whether somebody has just stood on their scale, whose maker knows the weight already. */
  async #isWeighed(owner: number, date: DateKey): Promise<boolean> {
    await this.weigh(owner);
    return !!weightOn(personOf(this.context, owner, settingsOf(this.context, owner)), date);
  }

  async #send(key: string, at: number, work: () => Promise<void>): Promise<void> {
    if (this.#underWay.has(key)) return;
    this.#underWay.add(key);
    // This is stored first, because the server may stop before the answer comes.
    this.#unsent.add(key, at);
    try {
      await work();
      this.#unsent.delete(key);
    } catch (error) {
      console.warn('[reminders] not sent, tried again:', (error as Error).message);
    } finally {
      this.#underWay.delete(key);
    }
  }
}
