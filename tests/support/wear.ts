import { addDays, localDateStr } from '@/domain/dates';
import type { DateKey } from '@/domain/records';
import type { Services } from '@/domain/services';
import { GOOGLE_SCOPES } from '@/domain/wellness/access';
import { measured, type Maker } from '../../dev/made-up/measured';
import { FIRST_ACCOUNT, livedDay } from '../../dev/made-up/person';
import type { Client } from './serve';

interface Place {
  services: Services;
}
const form = (url: string, fields: Record<string, string> | string[][]) =>
  fetch(url, { method: 'POST', body: new URLSearchParams(fields), redirect: 'manual' });

type Linked = 'fitbit' | 'withings';
const PATHS = { fitbit: 'google-health', withings: 'withings' };

/** Registers an app on a provider's page, as a person would, and saves it on this server. */
export async function register(
  { services }: Place,
  person: Client,
  source: Linked,
  fields: Record<string, string> = { published: 'on' },
): Promise<void> {
  const path = PATHS[source];
  const redirect = `${person.url}/api/wellness/${path}/callback`;
  const url = source === 'fitbit' ? services.googleConsole : services.withingsDashboard;
  const page = await (await form(url, { redirect, ...fields })).text();
  const [id, secret] = [...page.matchAll(/readonly value="([^"]+)"/g)].map(([, value]) => value);
  await person.put(`/wellness/${path}/config`, { client_id: id, client_secret: secret });
}

/**
 * Gives this server access to somebody's account at a provider. Resolves with the address to which
 * they are led afterwards.
 */
export async function allow(
  person: Client,
  source: Linked,
  {
    account = FIRST_ACCOUNT,
    query = '',
    answer = 'yes',
    ticked = Object.values(GOOGLE_SCOPES),
  } = {},
): Promise<string> {
  const { url } = await person.get(`/wellness/${PATHS[source]}/authorize${query}`);
  const allowed = await form(url, [
    ['account', String(account)],
    ['answer', answer],
    ...ticked.map((scope) => ['ticked', scope]),
  ]);
  const { pathname, search } = new URL(allowed.headers.get('location')!);
  const path = pathname.split('/api')[1]! + search;
  // The browser that a phone opens has no session.
  const browser = query.includes('native')
    ? new (person.constructor as typeof Client)(person.url)
    : person;
  return (await browser.send('GET', path)).headers.get('location')!;
}

/** Registers an app at the provider and links the account with it. */
export async function connect(
  server: Place,
  person: Client,
  source: Linked,
  account = FIRST_ACCOUNT,
): Promise<void> {
  await register(server, person, source);
  await allow(person, source, { account });
}

/** Returns the date itself, or the latest one before it, on which the watch wasn't left at home. */
export function lastWorn(date: DateKey): DateKey {
  return livedDay(FIRST_ACCOUNT, date).isWatchWorn ? date : lastWorn(addDays(date, -1));
}

/**
 * Gives somebody the readings of the last days, as if they had worn watches and used a scale. All of
 * today counts as over, and the watch isn't left at home today, so that a test finds the same at any
 * time.
 */
export async function wear(
  person: Client,
  { makers = ['fitbit', 'garmin', 'withings'] as Maker[], days = 90 } = {},
): Promise<void> {
  const today = localDateStr(new Date());
  const last = lastWorn(today);
  const wellness = Array.from({ length: days }, (_, ago) => ago).flatMap((ago) =>
    makers.flatMap((source) =>
      Object.entries(measured(source, FIRST_ACCOUNT, addDays(last, -ago))).map(
        ([metric_type, value]) => ({
          date: addDays(today, -ago),
          source,
          metric_type,
          value,
        }),
      ),
    ),
  );
  await person.post('/sync/push', { wellness });
}
