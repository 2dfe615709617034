import { derived } from 'svelte/store';
import { onNews } from '@/app/news';
import { notify } from '@/app/notices';
import { isNative } from '@/app/runtime';
import { currentUser, onAccountChange } from '@/app/session';
import { settings } from '@/app/settings';
import { withDecimals } from '@/domain/arithmetic';
import { goalHoursOf, goalMoment } from '@/domain/fasting';
import { HOUR } from '@/domain/lengths-of-time';
import { oneByOne } from '@/domain/one-by-one';
import type { Fast } from '@/domain/records';
import { translate } from '@/i18n';
import { deviceStorage } from '@/platform/browser-storage';
import { now } from '@/platform/clock';
import { withdrawNotification } from '@/platform/notifications';
import { activeFast, loadFasting } from './fasts';

const KEY = '_fastGoalTold';
/** The id of the notification. No other kind uses it. */
const MESSAGE = 3000;

/** The fast whose goal message was shown, or is scheduled on this phone, and for when. */
type FastMessage = Pick<Fast, 'id' | 'start_at'> & { at: number };

let told: FastMessage | null;
/** The notification that this phone has scheduled since the app was opened. */
let planned = '';
let timer: ReturnType<typeof setTimeout>;

function remember(next: FastMessage | null) {
  told = next;
  // If the storage is full, the message may come again after a restart.
  deviceStorage.write(KEY, JSON.stringify(next));
}

/** A phone shows the message by itself when its time comes; a browser has to be open then. */
async function tell(fast: Fast | null): Promise<void> {
  clearTimeout(timer);
  const moment = now().getTime();
  if (!fast) {
    planned = '';
    // A notification that was scheduled for later and is cancelled now has never been shown.
    if (told && told.at > moment) remember(null);
    return withdrawNotification(MESSAGE);
  }
  const { id, start_at } = fast;
  const goal = goalMoment(fast);
  const wait = goal.getTime() - moment;
  const say = (at?: Date) =>
    notify(
      'fastingNotifyOnGoal',
      translate('fasting.goal_reached'),
      translate('fasting.goal_reached_message', { hours: withDecimals(goalHoursOf(fast), 1) }),
      { id: MESSAGE, at, isOnlyHere: true },
    );

  if (wait <= 0) {
    // A fast begun without a connection gets another id later, a corrected one has another start.
    const isSame = told?.id === id || told?.start_at === start_at;
    if (isSame && told!.at <= moment) return;
    remember({ id, start_at, at: moment });
    await say();
  } else if (isNative) {
    const plan = `${id} ${goal.toISOString()}`;
    if (planned === plan) return;
    planned = plan;
    remember({ id, start_at, at: goal.getTime() });
    await say(goal);
  } else {
    // After the start was corrected the goal may be reached a second time.
    if (told) remember(null);
    // A device that slept has lost count, and another one may have ended the fast.
    const check = async () => (await loadFasting()) || void tell(fast);
    timer = setTimeout(() => void check(), Math.min(wait, HOUR));
  }
}

/**
 * Keeps the fasts up to date with other devices. When the goal of a fast is reached, it tells the
 * person once, on any screen.
 */
export function followFasts(): void {
  const { fastingEnabled, fastingNotifyOnGoal, notifLocalEnabled } = settings;
  told = deviceStorage.readJson<FastMessage>(KEY);

  let person = '';
  const read = () => void (person && !document.hidden && loadFasting());
  derived([fastingEnabled, currentUser], ([on, user]) =>
    on && user ? String(user.id) : '',
  ).subscribe((next) => {
    person = next;
    read();
  });
  onNews(read);
  document.addEventListener('visibilitychange', read);

  // One after the other, because the phone may still be checking its permission when the fast ends.
  const inTurn = oneByOne();
  const plan = (fast: Fast | null) => inTurn(() => tell(fast));
  derived(
    [activeFast, fastingEnabled, fastingNotifyOnGoal, notifLocalEnabled],
    ([fast, ...switches]) => (switches.every(Boolean) ? fast : null),
  ).subscribe((fast) => fast !== undefined && void plan(fast));
  onAccountChange(() => void plan(null));
}
