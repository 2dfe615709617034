import { addDays } from '@/domain/dates';
import type { DateKey } from '@/domain/records';
import { DAY } from '@/domain/lengths-of-time';
import { readyService } from '@/domain/push-services';
import { SERVICES } from '@/domain/services';
import { troubleText, type LinkTrouble } from '@/domain/wellness/link-trouble';
import { pause } from '@/platform/pause';
import type { Context } from '../context';
import { today, zoneOf } from '../person-day';
import { sendPushOnce } from '../push-message';
import { settingsOf } from '../reminders/person';
import { Unsent } from '../reminders/unsent';
import { say } from '../texts';
import { Apps } from './apps';
import { Fetching } from './fetching';
import { googleHealth } from './google-health';
import { Links, type Link } from './links';
import type { ClientApp, Grant, WatchProvider } from './watch-provider';
import { lastSyncTime, scheduleOf } from './schedule';
import { withings } from './withings';

/** Stand-ins need no rest between two requests. */
const noRest = async () => {};

/** Runs scheduled work. Its failure must neither end the server nor hold other work up. */
function attempt(work: () => void): void {
  try {
    work();
  } catch (error) {
    console.error('[wellness]', error);
  }
}

/** Fetches people's readings from the makers of their watches and scales. */
export class WellnessLinks {
  readonly apps: Apps;
  readonly links: Links;
  readonly fetching: Fetching;
  readonly providers: readonly WatchProvider[];
  /** The links that have ended, and whose people don't know it yet. */
  readonly #untold: Unsent;

  constructor(private readonly context: Context) {
    const { services } = context;
    const rest = services ? noRest : pause;
    this.providers = [
      googleHealth({ ...SERVICES, ...services }, rest),
      withings({ ...SERVICES, ...services }),
    ];
    this.apps = new Apps(context);
    this.links = new Links(context, this.apps, rest);
    this.fetching = new Fetching(context, this.links, this.providers);
    this.#untold = new Unsent(context.config, 'wellness_untold');
    this.links.onended = (id) => this.#untold.add(String(id), Date.now());
  }

  /**
   * Finds a provider by its name in the server's paths. Fitbit has two names, because Google has
   * its readings.
   */
  named = (path: string | undefined): WatchProvider | undefined =>
    this.providers.find((one) => one.path === path || one.source === path);

  sentence(owner: number, { name }: WatchProvider, trouble: LinkTrouble): string {
    const language = this.context.settings.language(owner);
    return say(language, troubleText(trouble), { provider: name });
  }

  /** Returns the last days, as many as somebody wants to be fetched at once, the newest first. */
  #usualDays(owner: number, { source }: WatchProvider): DateKey[] {
    const key = source === 'fitbit' ? 'wellnessSyncRange' : (`${source}SyncRange` as const);
    const count = Math.max(1, Number(settingsOf(this.context, owner)[key]) || 7);
    const last = today(this.context, owner);
    return Array.from({ length: count }, (_, ago) => addDays(last, -ago));
  }
  #modeOf = (owner: number, { source }: Pick<WatchProvider, 'source'>) =>
    settingsOf(this.context, owner)[`${source}SyncMode`] ?? 'auto';

  /** Fetches the first days right after somebody has connected a device. */
  connect(owner: number, provider: WatchProvider, app: ClientApp, grant: Grant): void {
    const link = this.links.connect(owner, provider, app, grant);
    if (this.#modeOf(owner, provider) !== 'manual')
      this.fetching.begin(link, this.#usualDays(owner, provider));
  }

  /** Reads today from somebody's scale, unless only they themselves may start that. */
  readonly weigh = async (owner: number): Promise<void> => {
    const link = this.links.of(owner, 'withings');
    if (!link?.access || this.#modeOf(owner, { source: 'withings' }) === 'manual') return;
    await this.fetching.fetch(link, [today(this.context, owner)]);
  };

  /**
   * Fetches readings that are due, also for people who never open the app. This is called every
   * minute.
   */
  keepTime(now = Date.now()): void {
    attempt(() => {
      for (const link of this.links.all()) attempt(() => this.#syncIfDue(link, now));
      this.fetching.goOn();
      for (const id of this.#untold.list(now)) void this.#tell(id);
    });
  }

  #begin(link: Link, days: DateKey[], now: number): void {
    const { sql } = this.context;
    sql.run('UPDATE wellness_links SET scheduled_at = ? WHERE id = ?', now, link.id);
    this.fetching.begin(link, days);
  }

  #syncIfDue(link: Link, now: number): void {
    const provider = this.providers.find(({ source }) => source === link.source)!;
    const mode = this.#modeOf(link.owner, provider);
    // If the clock was set back, `scheduled_at` is in the future. It must not delay the next sync.
    const served = link.scheduled_at > now ? 0 : link.scheduled_at;
    // Otherwise people who don't open the screen for it wouldn't hear that a link has ended.
    const isQuiet = now - Math.max(served, link.synced_at ?? 0) >= DAY;
    if (mode === 'auto' && isQuiet) this.#begin(link, [today(this.context, link.owner)], now);
    if (mode !== 'scheduled') return;
    const zone = zoneOf(this.context, link.owner);
    const schedule = scheduleOf(settingsOf(this.context, link.owner), link.source);
    const time = lastSyncTime(schedule, zone, now);
    if (time === undefined || time <= served) return;
    // The server may have been away for some days.
    const since = today(this.context, link.owner, link.synced_at ?? now);
    const days = this.#usualDays(link.owner, provider);
    const missed = days.filter((day, ago) => !ago || day >= since);
    this.#begin(link, missed, now);
  }

  /** Tells somebody who wants to hear of it that they have to connect again. */
  async #tell(id: string): Promise<void> {
    try {
      const link = this.links.get(Number(id));
      // Otherwise they have connected it again already.
      if (link?.trouble && !link.access) await this.#push(link, link.trouble);
      this.#untold.delete(id);
    } catch (error) {
      console.warn('[wellness] not told, tried again:', (error as Error).message);
    }
  }

  async #push({ owner, source }: Link, trouble: LinkTrouble): Promise<void> {
    const chosen = settingsOf(this.context, owner);
    const service = readyService(chosen);
    if (!chosen.notifSyncFailures || !service) return;
    const provider = this.providers.find((one) => one.source === source)!;
    const title = say(chosen.language, 'server.watch_disconnected', { provider: provider.name });
    const message = this.sentence(owner, provider, trouble);
    const to = { owner, service, settings: { ...chosen } };
    await sendPushOnce(this.context, to, { title, message, priority: 5 });
  }
}
