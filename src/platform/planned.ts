import { HOUR } from '@/domain/lengths-of-time';
import { now } from './clock';
import { canBeExact, notificationPlugin } from './notifications';

/** A notification that the phone shows when it is due, even if the app is closed. */
export interface Planned {
  /** The same notification always has the same id, so planning it again replaces it. */
  id: number;
  title: string;
  body: string;
  /** In milliseconds. */
  at: number;
}

/** Android may show a notification this much later. */
const LATE = HOUR;

/**
 * Schedules the wanted notifications, and cancels all others with ids of this kind. A wanted one
 * that is due now is left alone, because the phone may be about to show it. `anew` also schedules
 * those that the phone already has.
 */
export async function planNotifications(
  wanted: readonly Planned[],
  isOurs: (id: number) => boolean,
  { anew = false } = {},
): Promise<void> {
  const { LocalNotifications } = await notificationPlugin();
  const moment = now().getTime();
  // Android's list also contains notifications that were shown already.
  const known = (await LocalNotifications.getPending()).notifications.filter(
    ({ id, extra }) => isOurs(id) && !(extra?.at < moment - LATE),
  );
  const ids = new Set(wanted.map(({ id }) => id));
  const gone = known.filter(({ id }) => !ids.has(id));
  if (gone.length)
    await LocalNotifications.cancel({ notifications: gone.map(({ id }) => ({ id })) });

  const isPlanned = ({ id, title, body, at }: Planned) =>
    !anew &&
    known.some(
      (one) => one.id === id && one.title === title && one.body === body && one.extra?.at === at,
    );
  const next = wanted.filter((one) => one.at > moment && !isPlanned(one));
  if (!next.length) return;
  const isExactNotification = await canBeExact();
  const notifications = next.map(({ id, title, body, at }) => ({
    id,
    title,
    body,
    largeBody: body,
    extra: { at },
    schedule: { at: new Date(at), allowWhileIdle: true },
    isExactNotification,
  }));
  await LocalNotifications.schedule({ notifications });
}
