import { addDays } from '@/domain/dates';
import type { DateKey } from '@/domain/records';
import { readyService } from '@/domain/push-services';
import { SERVICES } from '@/domain/services';
import { troubleText } from '@/domain/wellness/link-trouble';
import { pause } from '@/platform/pause';
import type { Context } from '../context';
import { today, zoneOf } from '../person-day';
import { sendPush } from '../push-message';
import { settingsOf } from '../reminders/person';
import { say } from '../texts';
import { Apps } from './apps';
import { Fetching } from './fetching';
import { googleHealth } from './google-health';
import { Links, type Link } from './links';
import type { ClientApp, Grant, WatchProvider, Trouble } from './watch-provider';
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
    this.links.onended = (link, trouble) => void this.#tell(link, trouble);
  }

  /**
   * Finds a provider by its name in the server's paths. Fitbit has two names, because Google has
   * its readings.
   */
  named = (path: string | undefined): WatchProvider | undefined =>
    this.providers.find((one) => one.path === path || one.source === path);

  sentence(owner: number, { name }: WatchProvider, trouble: Trouble): string {
    const language = this.context.settings.language(owner);
    return say(language, troubleText(trouble.told), { provider: name });
  }

  /** Returns the last days, as many as somebody wants to be fetched at once, the newest first. */
  #usualDays(owner: number, { source }: WatchProvider): DateKey[] {
    const key = source === 'fitbit' ? 'wellnessSyncRange' : `${source}SyncRange`;
    const count = Math.max(1, Number(this.context.settings.get(owner, key) ?? 7) || 7);
    const last = today(this.context, owner);
    return Array.from({ length: count }, (_, ago) => addDays(last, -ago));
  }
  #modeOf = (owner: number, { source }: Pick<WatchProvider, 'source'>) =>
    this.context.settings.get(owner, `${source}SyncMode`) ?? 'auto';

  /** Fetches the first days right after somebody has connected a device. */
  connect(owner: number, provider: WatchProvider, app: ClientApp, grant: Grant): void {
    const link = this.links.connect(owner, provider, app, grant);
    if (this.#modeOf(owner, provider) !== 'manual')
      this.fetching.begin(link, this.#usualDays(owner, provider));
  }

  /**
   * Fetches readings that are due, also for people who never open the app. This is called every
   * minute.
   */
  keepTime(now = Date.now()): void {
    attempt(() => {
      for (const link of this.links.all()) attempt(() => this.#syncIfDue(link, now));
      this.fetching.goOn();
    });
  }

  #syncIfDue(link: Link, now: number): void {
    const { sql, settings } = this.context;
    const provider = this.providers.find(({ source }) => source === link.source)!;
    if (this.#modeOf(link.owner, provider) !== 'scheduled') return;
    const zone = zoneOf(this.context, link.owner);
    const time = lastSyncTime(scheduleOf(settings.all(link.owner), link.source), zone, now);
    // If the clock was set back, `scheduled_at` is in the future. It must not delay the next sync.
    const served = link.scheduled_at > now ? 0 : link.scheduled_at;
    if (time === undefined || time <= served) return;
    sql.run('UPDATE wellness_links SET scheduled_at = ? WHERE id = ?', now, link.id);
    // The server may have been away for some days.
    const since = today(this.context, link.owner, link.synced_at ?? now);
    const days = this.#usualDays(link.owner, provider);
    this.fetching.begin(
      link,
      days.filter((day, ago) => !ago || day >= since),
    );
  }

  /** Tells somebody who wants to hear of it that they have to connect again. */
  async #tell({ owner, source }: Link, trouble: Trouble): Promise<void> {
    const chosen = settingsOf(this.context, owner);
    const service = readyService(chosen);
    if (!chosen.notifSyncFailures || !service) return;
    const provider = this.providers.find((one) => one.source === source)!;
    const title = say(chosen.language, 'server.watch_disconnected', {
      provider: provider.name,
    });
    const message = this.sentence(owner, provider, trouble);
    try {
      await sendPush(service, chosen, {
        title,
        message,
        priority: 5,
      });
    } catch (error) {
      console.warn('[wellness] not told:', (error as Error).message);
    }
  }
}
