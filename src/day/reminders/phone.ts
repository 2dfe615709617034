import { derived, get } from 'svelte/store';
import { afterSync, onNews } from '@/app/news';
import { accountGeneration, currentUser, localCopyIsCurrent } from '@/app/session';
import { reminderSettings } from '@/app/settings/reminding';
import { DAY, HOUR } from '@/domain/lengths-of-time';
import { oneByOne } from '@/domain/one-by-one';
import { isReminded, remindersBetween, type Reminder } from '@/domain/reminders';
import { allTexts, locale } from '@/i18n';
import { now } from '@/platform/clock';
import { onResume } from '@/platform/lifecycle';
import { askPermission, canBeExact } from '@/platform/notifications';
import { planNotifications } from '@/platform/planned';
import { onDaySaved } from '../saved';
import { tellLostLinks } from './lost-links';
import { tellMeasured } from './measured';
import { readPerson } from './person';
import { onlyOnce } from './rung';
import { serverReminds } from './server-reminds';

/** People who don't open the app for longer get no more reminders. */
const DAYS_AHEAD = 14;
/** Android allows an app 500 scheduled notifications. */
const MOST = 450;

/** The first id of each kind of reminder, and how many it may have on one day. */
const IDS: Record<Reminder['kind'], [first: number, perDay: number]> = {
  water: [1000, 60],
  meal: [2000, 60],
  weighIn: [4000, 1],
  windDown: [6000, 1],
  bedtime: [6100, 1],
  week: [6200, 1],
  fast: [6300, 1],
};
const isReminder = (id: number) => [1, 2, 4, 6].includes(Math.floor(id / 1000));

/**
 * Returns the id of a reminder. It is always the same for the same reminder, and no other one has
 * it within two weeks.
 */
function idOf({ kind, date, place }: Reminder): number {
  const [first, perDay] = IDS[kind];
  const day = Math.floor(Date.parse(date) / DAY) % (DAYS_AHEAD + 2);
  return first + day * perDay + Math.min(place, perDay - 1);
}

/** Returns the reminders that this phone has to show itself. */
async function findReminders(): Promise<Reminder[]> {
  const wishes = get(reminderSettings);
  if (!get(currentUser) || (await serverReminds(wishes))) return [];
  if (!wishes.notifLocalEnabled || !isReminded(wishes)) return [];
  // The reminders may have been switched on from another device, so this one may not have asked yet.
  if (!(await askPermission())) return [];
  await allTexts();
  const moment = now();
  const person = await readPerson(wishes, moment, DAYS_AHEAD);
  const from = moment.getTime() - HOUR;
  return remindersBetween(from, from + DAYS_AHEAD * DAY, person).slice(0, MOST);
}

let planned: string | undefined;
let wasExact = false;

async function plan(): Promise<void> {
  const account = accountGeneration();
  // It isn't clear yet whose data this is. Once it is, everything is planned again.
  if (get(currentUser) && !localCopyIsCurrent()) return;
  const found = await findReminders();
  if (accountGeneration() !== account) return;
  const reminders = onlyOnce(found, now()).map((one) => ({ ...one, id: idOf(one) }));
  const isExact = !!reminders.length && (await canBeExact());
  const next = JSON.stringify(reminders);
  if (next === planned && isExact === wasExact) return;
  // The first time all reminders are scheduled again, because Android may have forgotten some. If it
  // allows exact times now, those that are planned already get them, too.
  const anew = planned === undefined || isExact !== wasExact;
  await planNotifications(reminders, isReminder, { anew });
  [planned, wasExact] = [next, isExact];
}

const complain = (error: Error) => console.warn('[reminders] not planned:', error.message);

/** In milliseconds. If several things are logged quickly, the reminders are planned once. */
const PAUSE = 500;

/**
 * Plans the reminders again when something that they depend on has changed: entries, settings or
 * measurements.
 */
export function followPhone(): void {
  const inTurn = oneByOne();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const planNow = () => {
    clearTimeout(timer);
    timer = undefined;
    void inTurn(() => plan().catch(complain));
  };
  const soon = () => {
    clearTimeout(timer);
    timer = setTimeout(planNow, PAUSE);
  };
  derived([reminderSettings, currentUser, locale], (all) => all).subscribe(soon);
  // After a sign-out the page is reloaded a moment later.
  currentUser.subscribe((user) => user || planNow());
  onDaySaved(soon);
  afterSync(() => {
    soon();
    void inTurn(() => tellLostLinks().catch(complain));
  });
  void onResume(soon);
  // If the app is closed right after lunch was logged, it must not remind of lunch.
  document.addEventListener('visibilitychange', () => document.hidden && timer && planNow());
  onNews(() => {
    soon();
    void inTurn(() => tellMeasured().catch(complain));
  });
}
