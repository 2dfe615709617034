/*
 * Asks the server for the link status of each enabled source and shows a notification when one has
 * newly lost its link. A time kept in memory limits how often it asks, while a record in device
 * storage decides what is news. It stays quiet where the server reminds by itself or the phone
 * can't show notifications.
 */
import { get } from 'svelte/store';
import { notify } from '@/app/notices';
import { getWay } from '@/app/runtime';
import { storedUserId } from '@/app/session';
import { reminderSettings } from '@/app/settings/reminding';
import { getWatchStatus } from '@/data/api/wellness';
import { WATCH_PROVIDERS } from '@/data/wellness';
import { HOUR } from '@/domain/lengths-of-time';
import { READING_SOURCES } from '@/domain/readings';
import { troubleText } from '@/domain/wellness/link-trouble';
import { allTexts, translate } from '@/i18n';
import { deviceStorage } from '@/platform/browser-storage';
import { now } from '@/platform/clock';
import { canShowNotifications } from '@/platform/notifications';
import { isFirstToTell } from '../first-to-tell';
import { serverReminds } from './server-reminds';

/** Stores why each source was disconnected when this phone last looked. */
const KEY = '_lostLinks';

let next = 0;

/**
 * Tells the person once if a watch or scale was disconnected. Call it after each sync: it looks once an
 * hour.
 */
export async function tellLostLinks(): Promise<void> {
  const wishes = get(reminderSettings);
  const moment = now().getTime();
  if (!wishes.notifLocalEnabled || !wishes.notifSyncFailures || moment < next) return;
  if (getWay() !== 'phone with server') return;
  if ((await serverReminds(wishes)) || !(await canShowNotifications())) return;
  // Set after the checks above, so that a call they stop doesn't use up the hour, but before the
  // requests, so that a failed one isn't repeated at once.
  next = moment + HOUR;
  await allTexts();
  for (const source of READING_SOURCES) {
    const { enabled, name, path } = WATCH_PROVIDERS[source];
    if (!enabled.get()) continue;
    const { connected, trouble } = await getWatchStatus(path);
    const lost = (!connected && trouble) || null;
    const told = deviceStorage.readJson<Record<string, string | null>>(KEY) ?? {};
    const key = `${storedUserId()} ${source}`;
    if (lost === (told[key] ?? null)) continue;
    // This also stores null once the link is back, so that the same trouble counts as news if it
    // returns.
    deviceStorage.write(KEY, JSON.stringify({ ...told, [key]: lost }));
    if (!lost || !(await isFirstToTell(`disconnected ${source}`))) continue;
    const title = translate('server.watch_disconnected', { provider: name });
    const reason = translate(troubleText(lost), { provider: name });
    await notify('notifSyncFailures', title, reason, { isOnlyHere: true });
  }
}
