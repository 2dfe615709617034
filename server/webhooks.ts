/*
 * Sends signed messages to the addresses that people have registered, whenever a recent day of
 * theirs is saved. The constructor hooks into `context.days`; from there a saved day goes to
 * `#dayWasSaved`, which finds the owner's webhooks, works out the new events and hands them to
 * `#deliver`. That sends through `#send` and writes the outcome into the webhook's row. A test
 * message takes the same way, but its caller waits for the outcome. Secrets lie sealed in the
 * database and are opened just before a message is signed.
 */
import { randomBytes, randomUUID } from 'node:crypto';
import { Webhook as Signer } from 'standardwebhooks';
import { addDays } from '@/domain/dates';
import { dayEvents, type DayEvent, type DayEventType } from '@/domain/day-events';
import { USUAL_MEALS } from '@/domain/usual-meals';
import { withWaterGoal } from '@/domain/reached-goals';
import type { Goals } from '@/domain/records';
import type { Context } from './context';
import type { SavedDay } from './days';
import { dayEnergyOf } from './energy';
import { isOn } from './environment';
import { refuse } from './input';
import { today } from './person-day';
import { stamp } from './times';

/**
 * `events` is a JSON list, and `secret` is sealed. `last_delivery_error` is null before the first
 * delivery and after one that worked.
 */
interface Row {
  id: number;
  owner: number;
  url: string;
  events: string;
  secret: string;
  enabled: 0 | 1;
  last_delivery_at: number | null;
  last_delivery_status: 'success' | 'failed' | null;
  last_delivery_error: string | null;
}
interface Message {
  type: DayEventType | 'webhook.test';
  data: object;
}

/**
 * In milliseconds; `reasonOf` turns it into "5 seconds".
 */
const PATIENCE = 5000;

/**
 * Names each field that may leave the server. `last` also holds the owner and the sealed secret,
 * so it must not be spread into the result.
 */
const shown = ({ id, url, events, enabled, last_delivery_at, ...last }: Row) => ({
  id,
  url,
  events: JSON.parse(events) as string[],
  enabled: !!enabled,
  last_delivery_at: last_delivery_at && stamp(last_delivery_at),
  last_delivery_status: last.last_delivery_status,
  last_delivery_error: last.last_delivery_error,
});

/**
 * `signerOf` tells the two kinds of secret apart by this beginning, so a typed secret that starts
 * with it is read as base64, too.
 */
const GENERATED = 'whsec_';

/** A secret that was made here holds its key as base64; a typed one is the key itself. */
function signerOf(secret: string): Signer {
  return new Signer(secret, secret.startsWith(GENERATED) ? undefined : { format: 'raw' });
}

/**
 * Returns the headers by which a receiver knows who has sent a message, and that nobody has changed
 * it.
 */
export function signatureHeaders(secret: string, id: string, at: Date, body: string) {
  // The time is in whole seconds, rounded down: 1700000000999 ms becomes "1700000000". `body` must
  // be exactly the text that is sent, or the signature doesn't fit.
  return {
    'webhook-id': id,
    'webhook-timestamp': String(Math.floor(at.getTime() / 1000)),
    'webhook-signature': signerOf(secret).sign(id, at, body),
  };
}

/** Says why there was no answer, in the system's own words such as "ECONNREFUSED". */
function reasonOf(error: Error): string {
  if (error.name === 'TimeoutError') return `No answer within ${PATIENCE / 1000} seconds`;
  // `fetch` reports a failed connection with a general error and puts the system's own one into
  // `cause`.
  const cause = (error.cause ?? error) as NodeJS.ErrnoException;
  return `No answer: ${cause.code ?? cause.message}`;
}

/** Tells other programs what people log. */
export class Webhooks {
  constructor(private readonly context: Context) {
    context.days.onsaved = (day) => this.#dayWasSaved(day);
  }

  static areOn = () => isOn('WEBHOOKS_ENABLED');

  of = (owner: number) =>
    this.context.sql
      .all<Row>('SELECT * FROM webhooks WHERE owner = ? ORDER BY id', owner)
      .map(shown);

  /**
   * Returns the secret beside the webhook, because `shown` leaves it out.
   */
  create(owner: number, url: string, events: string[], typed?: string | null) {
    const { sql, config } = this.context;
    // An empty text counts as no secret, so one is generated for it as well.
    const secret = typed || GENERATED + randomBytes(32).toString('base64');
    try {
      // Made only to see whether it throws: a key that can't be used is refused before anything is
      // stored.
      signerOf(secret);
    } catch {
      refuse('server.webhook_secret', 400, { GENERATED });
    }
    const { id } = sql.run(
      'INSERT INTO webhooks (owner, url, events, secret) VALUES (?, ?, ?, ?)',
      owner,
      url,
      JSON.stringify(events),
      config.secrets.seal(secret),
    );
    return { secret, webhook: shown(this.#row(owner, id)) };
  }

  enable(owner: number, id: number, enabled: boolean) {
    // Refuses if the webhook isn't this person's. The update goes by the id alone, so it relies on
    // this.
    this.#row(owner, id);
    this.context.sql.run('UPDATE webhooks SET enabled = ? WHERE id = ?', Number(enabled), id);
    return shown(this.#row(owner, id));
  }

  remove(owner: number, id: number): void {
    // As in `enable`, this keeps people from deleting the webhooks of others.
    this.#row(owner, id);
    this.context.sql.run('DELETE FROM webhooks WHERE id = ?', id);
  }

  /**
   * Doesn't look at `enabled`, so a webhook that is switched off can be tested, too.
   */
  async test(owner: number, id: number) {
    const row = this.#row(owner, id);
    if (!Webhooks.areOn()) refuse('server.webhooks_off', 409);
    const data = { message: 'This is the test that you asked for.' };
    const error = await this.#deliver(row, { type: 'webhook.test', data });
    return { ok: !error, last_delivery_error: error };
  }

  /**
   * Another person's webhook gets the same answer as one that doesn't exist.
   */
  #row = (owner: number, id: number): Row =>
    this.context.sql.get('SELECT * FROM webhooks WHERE owner = ? AND id = ?', owner, id) ??
    refuse('server.webhook_gone', 404);

  /**
   * Sends the events of a saved day. Nobody waits for this, and if it fails, the day is saved
   * nevertheless.
   */
  #dayWasSaved(day: SavedDay): void {
    if (!Webhooks.areOn()) return;
    // Older days come from imports and new phones; somebody who travels may be a day behind.
    if (day.date < addDays(today(this.context, day.owner), -1)) return;
    // This catches what fails at once, such as a query. Sending fails later, and its promise has a
    // `catch` of its own.
    try {
      const listening = this.context.sql.all<Row>(
        `SELECT * FROM webhooks
         WHERE owner = ? AND enabled AND owner IN (SELECT id FROM administrators)`,
        day.owner,
      );
      // Must come before `#newEvents`, which marks goals as reached. Otherwise a goal would be
      // used up without anybody hearing of it.
      if (!listening.length) return;
      for (const event of this.#newEvents(day))
        for (const row of listening)
          if (JSON.parse(row.events).includes(event.type))
            this.#deliver(row, event).catch(complain);
    } catch (error) {
      complain(error);
    }
  }

  #newEvents({ owner, date, before, after }: SavedDay): DayEvent[] {
    const chosen = this.context.settings.all(owner);
    const mealNames = (chosen.mealNames as string[] | undefined) ?? USUAL_MEALS;
    const goals = withWaterGoal((chosen.goals ?? {}) as Goals, chosen.waterGoalMl);
    const energy = dayEnergyOf(this.context, owner, date);
    // The filter also writes: the first insert of a goal for a date changes 1 row and lets the
    // event through, a repeated one changes 0 and drops it. So a goal that is lost and reached
    // again on the same day is told once.
    return dayEvents(date, before, after, { mealNames, goals, energy }).filter(
      (event) =>
        event.type !== 'goal.reached' ||
        this.context.sql.run(
          'INSERT OR IGNORE INTO reached_goals (owner, date, metric) VALUES (?, ?, ?)',
          owner,
          date,
          event.data.metric,
        ).changes,
    );
  }

  /** Returns what went wrong, or null. */
  async #deliver(row: Row, { type, data }: Message): Promise<string | null> {
    // `#send` returns a failure as text, so failed deliveries are recorded, too. Of several events
    // at once, the one that ends last stays in the row.
    const error = await this.#send(row, type, data);
    this.context.sql.run(
      `UPDATE webhooks SET last_delivery_at = ?, last_delivery_status = ?, last_delivery_error = ?
       WHERE id = ?`,
      Date.now(),
      error ? 'failed' : 'success',
      error,
      row.id,
    );
    return error;
  }

  async #send({ url, ...row }: Row, type: string, data: object): Promise<string | null> {
    const secret = this.context.config.secrets.open(row.secret);
    if (!secret) return 'Its secret can’t be read any more. Create the webhook anew.';
    // The same moment goes into the body and the signature.
    const at = new Date();
    const body = JSON.stringify({ type, timestamp: at.toISOString(), data });
    try {
      const response = await fetch(url, {
        method: 'POST',
        headers: {
          'Content-Type': 'application/json',
          ...signatureHeaders(secret, `msg_${randomUUID()}`, at, body),
        },
        body,
        redirect: 'manual',
        signal: AbortSignal.timeout(PATIENCE),
      });
      // Nobody reads the answer's body, and cancelling it frees the connection.
      void response.body?.cancel().catch(() => {});
      // Redirects aren't followed, so a 302 is a failure as well: "The target answered 302".
      return response.ok ? null : `The target answered ${response.status}`;
    } catch (error) {
      return reasonOf(error as Error);
    }
  }
}

const complain = (error: unknown) =>
  console.error('[webhooks] not delivered:', (error as Error).message);
