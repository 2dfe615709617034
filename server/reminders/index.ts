import { readyService } from '@/domain/push-services';
import { remindersBetween, type Reminder } from '@/domain/reminders';
import { weekLines } from '@/domain/reminders/week';
import type { Context } from '../context';
import { sendPush } from '../push-message';
import { News } from './news';
import { personOf, settingsOf } from './person';

const MINUTE = 60_000;
/** What came while the server was away is made up for within this time. */
const PATIENCE = 15 * MINUTE;
const SERVED = 'reminders_served';

/** Each of these leads to a message. */
const SWITCHES = [
  'notifWaterReminders',
  'notifMealReminders',
  'notifWeighIn',
  'notifBedtime',
  'notifWeeklySummary',
  'fastingEnabled',
];

/** Reminds people through their push services, also with all their devices off. */
export class Reminders {
  /** The last minute whose reminders are sent. */
  #served: number | undefined;
  /** Messages that a push or mail server did not take, with the times at which they were due. */
  readonly #failed = new Map<string, number>();

  constructor(private readonly context: Context) {
    new News(context);
    // More often than each minute: lunch is at 12:00, not shortly before 12:01.
    if (context.keepsTime) setInterval(() => this.keepTime(), 10_000).unref();
  }

  /** Sends what has become due with the minute that began last. */
  keepTime(now = Date.now()): void {
    if (!this.context.sql.database.isOpen) return;
    const minute = now - (now % MINUTE);
    const since = this.#lastServed(minute);
    if (since >= minute) return;
    this.#served = minute;
    for (const [key, at] of this.#failed) if (at < minute - PATIENCE) this.#failed.delete(key);
    const people = this.#people();
    // Nobody's disk should wake up each minute for nothing.
    if (people.length) this.context.config.set(SERVED, String(minute));
    for (const owner of people)
      try {
        this.#remind(owner, since, minute);
      } catch (error) {
        // One person's settings must not hold the others up.
        console.error('[reminders]', error);
      }
  }

  #lastServed(minute: number): number {
    const last = this.#served ?? Number(this.context.config.get(SERVED) ?? NaN);
    // A machine's clock that was set back a little catches up first. Set back by far, it begins anew.
    const isKnown = last <= minute + PATIENCE;
    return isKnown ? Math.max(last, minute - PATIENCE - 1) : minute - MINUTE;
  }

  #people = (): number[] =>
    this.context.sql
      .all<{ owner: number }>(
        `SELECT DISTINCT owner FROM settings WHERE deleted_at IS NULL
         AND (value = 'true' AND key IN (SELECT value FROM json_each(?)) OR key = 'reminders')`,
        JSON.stringify(SWITCHES),
      )
      .map(({ owner }) => owner);

  #remind(owner: number, since: number, minute: number): void {
    const { accounts, mail } = this.context;
    const wishes = settingsOf(this.context, owner);
    const service = readyService(wishes);
    const account = wishes.notifWeeklySummary && mail.isReady() ? accounts.get(owner) : undefined;
    if (!service && !account?.email) return;

    const person = personOf(this.context, owner, wishes);
    const from = this.#failed.size ? minute - PATIENCE - 1 : since;
    const send = (reminder: Reminder, way: string, work: () => Promise<void>) => {
      const key = [owner, way, reminder.kind, reminder.place, reminder.at].join(' ');
      if (reminder.at > since || this.#failed.delete(key)) void this.#send(key, reminder.at, work);
    };
    for (const reminder of remindersBetween(from, minute, person)) {
      const { title, body, kind, date } = reminder;
      if (service)
        send(reminder, 'push', () =>
          sendPush(service, wishes, { title, message: body, priority: 5 }),
        );
      if (kind !== 'week' || !account?.email) continue;
      const { email: to, nickname, full_name, username } = account;
      const text = person.voice.say('reminders.week.letter', {
        name: nickname || full_name || username,
        lines: weekLines(person, date).join('\n'),
      });
      send(reminder, 'mail', () => mail.send({ to, subject: title, text }));
    }
  }

  async #send(key: string, at: number, work: () => Promise<void>): Promise<void> {
    try {
      await work();
    } catch (error) {
      console.warn('[reminders] not sent, tried again:', (error as Error).message);
      this.#failed.set(key, at);
    }
  }
}
