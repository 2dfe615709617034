import { now } from './clock';
import { service } from './notifications';

/** A notification that the phone shows by itself when its time comes, also while the app is closed. */
export interface Planned {
  /** The same for the same one: planned again it takes the place of the one before. */
  id: number;
  title: string;
  body: string;
  /** In milliseconds. */
  at: number;
}

/** Android may be so late. */
const LATE = 3_600_000;

/**
 * Makes the phone show what is wanted, and of those ids nothing else. Whatever has its time by now is left alone
 * while it is wanted: the phone may be about to show it. `anew` plans also what the phone says that it knows.
 */
export async function planNotifications(
  wanted: readonly Planned[],
  isOurs: (id: number) => boolean,
  { anew = false } = {},
): Promise<void> {
  const { LocalNotifications } = await service();
  const moment = now().getTime();
  // Android lists those that have shown, too.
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
  const notifications = wanted
    .filter((one) => one.at > moment && !isPlanned(one))
    .map(({ id, title, body, at }) => ({
      ...{ id, title, body, largeBody: body, extra: { at } },
      schedule: { at: new Date(at), allowWhileIdle: true },
      isExactNotification: false,
    }));
  if (notifications.length) await LocalNotifications.schedule({ notifications });
}
