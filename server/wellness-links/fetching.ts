import { mean } from '@/domain/arithmetic';
import { addDays } from '@/domain/dates';
import { HOUR, MINUTE, SECOND } from '@/domain/lengths-of-time';
import type { DateKey } from '@/domain/records';
import { OPEN_NIGHT } from '@/domain/readings';
import { isResting, type Rest } from '@/domain/too-many-requests';
import { sleepScore } from '@/domain/wellness/sleep-score';
import { momentIn } from '@/domain/zoned-time';
import { noLongerThan } from '@/platform/pause';
import type { Context } from '../context';
import { putReading, removeReading } from '../scale-weight';
import { today, zoneOf } from '../person-day';
import { clockOf, type Clock } from '../times';
import type { Reading } from '../wellness';
import type { Link, Links } from './links';
import { isPossible } from './possible';
import { Trouble, type FoundReadings, type WatchProvider, type DaySpan } from './watch-provider';

/**
 * Watches send their last hours late. A day is final only if it was read this long after its end.
 */
const LATE = 12 * HOUR;
/**
 * People who fetch a whole year get an answer after this time. The rest is fetched in the
 * background.
 */
const LONGEST_WAIT = 10 * SECOND;
/**
 * After an outage the provider is asked again after this time, then after twice as long, and so on.
 */
const FIRST_REST = 5 * MINUTE;
const LONGEST_REST = 6 * HOUR;

interface Fetched {
  read: DateKey[];
  missing: DateKey[];
  /** Why these days are missing. */
  trouble?: Trouble;
}
interface Outage extends Rest {
  trouble: Trouble;
  outages: number;
}

/**
 * Fetches days of readings, some at a time and the newest first. The days that are still to come
 * are in the database, so fetching goes on after a restart, and nothing is fetched twice.
 */
export class Fetching {
  /** The days that are being read, by link. */
  readonly #pieces = new Map<number, Promise<Trouble | undefined>>();
  readonly #rests = new Map<number, Outage>();

  constructor(
    private readonly context: Context,
    private readonly links: Links,
    private readonly providers: readonly WatchProvider[],
  ) {}

  #due = (link: number): DateKey[] =>
    this.context.sql
      .all<{ date: DateKey }>(
        'SELECT date FROM wellness_days WHERE link = ? AND is_due ORDER BY date DESC',
        link,
      )
      .map(({ date }) => date);

  /** Returns how many days are done, while others are still to come. */
  progress({ id, days_read }: Link) {
    const left = this.#due(id).length;
    return left ? { done: days_read, total: days_read + left } : undefined;
  }

  /**
   * Notes that these days have to be fetched, and with them all days that were read before they
   * were final.
   */
  #want({ id, owner }: Link, days: DateKey[]): DateKey[] {
    const { sql } = this.context;
    // If somebody travels, it may be tomorrow already where they are.
    const last = addDays(today(this.context, owner), 1);
    const wanted = days.filter((day) => day <= last);
    sql.write(() => {
      if (!this.#due(id).length)
        sql.run('UPDATE wellness_links SET days_read = 0 WHERE id = ?', id);
      for (const day of wanted)
        sql.run(
          'INSERT OR IGNORE INTO wellness_days (link, date, is_due) VALUES (?, ?, 1)',
          id,
          day,
        );
      if (wanted.length) sql.run('UPDATE wellness_days SET is_due = 1 WHERE link = ?', id);
    });
    return wanted;
  }

  /** Fetches days in the background. */
  begin(link: Link, days: DateKey[]): void {
    if (this.#want(link, days).length) void this.#piece(link.id);
  }

  /**
   * Fetches days, and waits for them as long as a person would. The others are fetched in the
   * background, unless there is a lasting problem.
   */
  async fetch(link: Link, days: DateKey[]): Promise<Fetched> {
    const wanted = this.#want(link, days);
    const left = () => {
      const due = new Set(this.#due(link.id));
      return wanted.filter((day) => due.has(day));
    };
    const end = performance.now() + LONGEST_WAIT;
    let trouble: Trouble | 'over' | undefined;
    while (!trouble && left().length)
      trouble = await noLongerThan(end - performance.now(), this.#piece(link.id), 'over');
    if (!this.links.get(link.id)) trouble = new Trouble('ended', 'disconnected meanwhile');
    const missing = trouble instanceof Trouble && trouble.endsLink ? wanted : left();
    return {
      read: wanted.filter((day) => !missing.includes(day)),
      missing,
      trouble: trouble === 'over' ? undefined : trouble,
    };
  }

  /**
   * Goes on with all days that are still to come, unless their provider must not be asked yet. This
   * is called every minute.
   */
  goOn(): void {
    for (const { id } of this.links.all())
      if (this.#due(id).length && !isResting(this.#rests.get(id), Date.now())) void this.#piece(id);
  }

  /** Reads the next days of a link. If some are being read already, it waits for those. */
  #piece(id: number): Promise<Trouble | undefined> {
    const known = this.#pieces.get(id);
    if (known) return known;
    const rest = this.#rests.get(id);
    if (isResting(rest, Date.now()) && rest.trouble.kind === 'busy')
      return Promise.resolve(rest.trouble);
    const piece = this.#read(id)
      .catch((error: Error) => this.#note(id, error))
      .finally(() => this.#pieces.delete(id))
      .then((trouble) => {
        if (!trouble && this.#due(id).length) void this.#piece(id);
        return trouble;
      })
      // If nobody waits for this promise, its rejection would end the server.
      .catch((error: Error) => new Trouble('away', error.message));
    this.#pieces.set(id, piece);
    return piece;
  }

  /** Decides what becomes of the days that could not be read. */
  #note(id: number, error: Error): Trouble {
    const trouble = error instanceof Trouble ? error : new Trouble('away', error.message);
    const { sql } = this.context;
    // When the server ends, the database is closed. The days are fetched after its next start.
    if (!sql.database.isOpen) return trouble;
    console.warn('[wellness]', error instanceof Trouble ? JSON.stringify(trouble.message) : error);
    if (trouble.passes) {
      const outages = trouble.kind === 'away' ? (this.#rests.get(id)?.outages ?? 0) + 1 : 0;
      const pause = trouble.wait || Math.min(FIRST_REST * 2 ** (outages - 1), LONGEST_REST);
      const since = Date.now();
      this.#rests.set(id, { since, until: since + pause, trouble, outages });
    } else if (!trouble.endsLink) {
      // Another request right away would fail, too. The next sync tries these days again.
      sql.run('UPDATE wellness_days SET is_due = 0 WHERE link = ?', id);
      sql.run('UPDATE wellness_links SET trouble = ? WHERE id = ?', trouble.told, id);
    }
    return trouble;
  }

  /** Returns the newest days that are still to come, as many as the provider gives at once. */
  #next({ id, source, days_read }: Link): {
    provider: WatchProvider;
    span: DaySpan;
    days: DateKey[];
  } {
    const provider = this.providers.find((one) => one.source === source)!;
    const due = this.#due(id);
    const [first, later] = provider.pieces;
    const to = due[0]!;
    const oldest = addDays(to, 1 - (days_read ? later : first));
    const days = due.filter((day) => day >= oldest);
    return { provider, span: { from: days.at(-1)!, to }, days };
  }

  async #read(id: number): Promise<Trouble | undefined> {
    const link = this.links.get(id);
    if (!link || !this.#due(id).length) return undefined;
    const { provider, span, days } = this.#next(link);
    const startedAt = Date.now();
    // People may want to hear of their workouts without a list of them.
    const workouts = ['workoutsEnabled', 'notifWorkoutSummary'].some(
      (key) => this.context.settings.ofWatches(link.owner, key) === true,
    );
    const found = await provider.read(this.links.access(id, provider), span, { workouts });
    // Meanwhile somebody may have ended the link, or deleted all their data.
    const due = this.#due(id);
    if (!days.some((day) => due.includes(day))) return undefined;
    const trouble = found.troubles.find((one) => one.endsLink || one.kind === 'busy');
    for (const { message } of found.troubles)
      console.warn(`[wellness] ${provider.name}:`, JSON.stringify(message));
    this.#keep(id, found, trouble ? [] : days, startedAt);
    if (trouble) throw trouble;
    this.#rests.delete(id);
    return undefined;
  }

  /** Returns whether a day was read so late that it needn't be read again. */
  #isFinal(owner: number, day: DateKey, readAt: number): boolean {
    const end = momentIn(zoneOf(this.context, owner), addDays(day, 1), '00:00')!;
    return readAt >= Date.parse(end) + LATE;
  }

  /** Stores the readings of some days, and the workouts: all of them or none. */
  #keep(id: number, found: FoundReadings, days: DateKey[], at: number): void {
    const { sql, wellness } = this.context;
    sql.write(() => {
      // By now the link may be gone, or belong to the server's first account, which takes over
      // everything.
      const link = this.links.get(id);
      if (!link?.access) return;
      const { owner, source } = link;
      const clock = clockOf(sql.tick());
      this.#keepReadings(link, found, days, clock);
      for (const workout of found.workouts)
        wellness.putWorkout(owner, { ...workout, source }, clock);

      // After an outage some readings are missing. The next sync asks for these days again.
      const isWhole = !found.troubles.some((one) => one.passes);
      for (const day of days)
        sql.run(
          isWhole && this.#isFinal(owner, day, at)
            ? 'DELETE FROM wellness_days WHERE link = ? AND date = ?'
            : 'UPDATE wellness_days SET is_due = 0 WHERE link = ? AND date = ?',
          id,
          day,
        );
      sql.run(
        `UPDATE wellness_links SET days_read = days_read + ?, synced_at = ?, trouble = ?
         WHERE id = ?`,
        days.length,
        clock.now,
        found.lacking ?? null,
        id,
      );
    });
  }

  #keepReadings(
    { owner, source }: Link,
    found: FoundReadings,
    read: DateKey[],
    clock: Clock,
  ): void {
    const { wellness } = this.context;
    const isFound = ({ date, metric_type }: Reading) =>
      found.days[date]?.[metric_type] !== undefined;
    if (found.isAll && read.length)
      for (const reading of wellness.between(owner, read.at(-1)!, read[0]!))
        if (reading.source === source && read.includes(reading.date) && !isFound(reading))
          removeReading(this.context, owner, reading, clock);

    const put = (date: DateKey, metric_type: string, value: number | undefined) => {
      if (!isPossible(metric_type, value)) return;
      const isOpen = metric_type.startsWith('sleep_') && found.openNights?.includes(date);
      const metadata = isOpen ? OPEN_NIGHT : {};
      const row = { date, source, metric_type, value: Number(value.toFixed(3)), metadata };
      putReading(this.context, owner, row, clock);
    };
    for (const [date, metrics] of Object.entries(found.days))
      for (const [metric, value] of Object.entries(metrics)) put(date, metric, value);

    // Some watches don't rate nights, so this server does.
    const variability = wellness.of(owner, 'hrv_daily_rmssd');
    for (const [date, metrics] of Object.entries(found.days)) {
      const since = addDays(date, -30);
      const usual = variability.flatMap((one) =>
        one.value && one.date >= since && one.date < date ? [one.value] : [],
      );
      if (metrics.sleep_score === undefined)
        put(date, 'sleep_score', sleepScore(metrics, usual.length ? mean(usual) : undefined));
    }
  }
}
