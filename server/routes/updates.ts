/*
 * Tells administrators whether a newer release than the running one exists, and lets them switch
 * this check on or off. A status request first looks in a cache with one entry per channel. If
 * that is missing, older than an hour or bypassed, `newest` asks the release list by way of
 * `rests` and `read`. Failures are thrown as refusals before anything is cached.
 */
import { Hono } from 'hono';
import { HOUR, SECOND } from '@/domain/lengths-of-time';
import {
  CHANNELS,
  releaseOf,
  releasesOf,
  type UpdateChannel,
  type ReleaseInfo,
} from '@/domain/releases';
import { SaidError } from '@/domain/text-key';
import { Rests } from '@/domain/too-many-requests';
import { compareSemver } from '@/domain/versions';
import about from '../../package.json' with { type: 'json' };
import { onlyAdministrators } from '../administrators';
import type { Context, Env } from '../context';
import { readAll, anything, bodyOf, refuse, refuseFor } from '../input';
import { fetchOutside } from '../fetch-outside';

const PATIENCE = 15 * SECOND;
const CURRENT = `v${about.version}`;

/**
 * There is one for the whole module, and `newest` asks it by URL, so all requests for one channel
 * share it.
 */
const rests = new Rests(Date.now);

async function read(url: string) {
  const response = await fetchOutside(url, {
    headers: {
      Accept: 'application/vnd.github+json',
      'User-Agent': `Morvane-Zelvora/${CURRENT}`,
    },
    signal: AbortSignal.timeout(PATIENCE),
  });
  const { status, headers } = response;
  // A body that isn't JSON becomes undefined instead of an error, so that `newest` can judge the
  // status first.
  const data: unknown = await response.json().catch(() => undefined);
  return { status, headers: Object.fromEntries(headers), data };
}

async function newest(releases: string, channel: UpdateChannel): Promise<ReleaseInfo | null> {
  const { path, newest } = CHANNELS[channel];
  const url = releases + path;
  // A `SaidError` is answered with 429. Any other failure, such as running out of time, becomes
  // 502.
  const { status, data } = await rests
    .ask(url, () => read(url))
    .catch((error: Error) =>
      error instanceof SaidError ? refuseFor(error, 429) : refuse('server.releases_silent', 502),
    );
  // The repository has no release yet.
  if (status === 404) return null;
  if (status < 200 || status > 299) refuse('server.releases_answered', 502, { status });
  if (!data) refuse('server.releases_no_list', 502);
  const listed = newest(data);
  return listed ? releaseOf(listed) : null;
}

/** Tells administrators whether there is a newer version. */
export function updates(context: Context) {
  const { config, services } = context;
  const releases = services ? services.releases : releasesOf(about.repository);
  // A release of null is kept as well, so "no release yet" also holds for an hour.
  const cache = new Map<UpdateChannel, { at: number; release: ReleaseInfo | null }>();
  // Only the exact text "false" switches the checks off, so they are on as long as nothing is set.
  const isOff = () => !releases || config.get('update_checks') === 'false';

  return new Hono<Env>()
    .use(onlyAdministrators(context, 'server.updates_by_administrators'))
    .get('/server-status', async (c) => {
      if (isOff()) return c.json({ disabled: true, available: false, current: CURRENT });
      const channel: UpdateChannel = c.req.query('channel') === 'dev' ? 'dev' : 'stable';
      let known = cache.get(channel);
      if (!known || c.req.query('force') === '1' || Date.now() - known.at > HOUR)
        known = { at: Date.now(), release: await newest(releases, channel) };
      // Not reached if `newest` throws: the old entry then stays with its old time, and the next
      // request after the hour asks again. After a hit this puts the same entry back, which
      // doesn't prolong it.
      cache.set(channel, known);
      const { release } = known;
      return c.json({
        disabled: false,
        available: !!release && compareSemver(release.version, CURRENT) === 1,
        current: CURRENT,
        latest: release?.version ?? '',
        notes: release?.notes ?? '',
        notes_url: release?.notesUrl ?? '',
        published_at: release?.publishedAt ?? '',
      });
    })
    .put('/config', async (c) => {
      const { enabled } = readAll(await bodyOf(c), { enabled: anything });
      // Only a real `true` switches the checks on. Values such as 1 or "true" are stored as
      // "false".
      config.set('update_checks', String(enabled === true));
      return c.json({ ok: true });
    });
}
