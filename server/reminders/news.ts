/*
 * Turns fresh measurements into push messages about steps, body alerts and workouts. Measurements
 * come in through `onmeasured`, gather in `#heard` until `setImmediate` fires, and are then
 * handled person by person. `#find` works out what is worth telling, and `#tell` claims each
 * message before it sends it. If a push fails, the measurements themselves are stored in
 * `#missed`, and `tellMissed` sends them down the same path again.
 */
import type { StoredSettings } from '@/app/settings/table';
import { addDays } from '@/domain/dates';
import { goalValueForDate } from '@/domain/goals';
import { readyService } from '@/domain/push-services';
import { OPEN_NIGHT, readingOf, readingsBySource } from '@/domain/readings';
import type { DateKey } from '@/domain/records';
import type { ReminderText } from '@/domain/reminders';
import { BODY_ALERT, bodyAlert, workoutClaim, workoutMessage } from '@/domain/reminders/news';
import { stepNews, stepSwitch } from '@/domain/step-goal';
import type { WorkoutDraft } from '@/domain/wire';
import { hourIn } from '@/domain/zoned-time';
import { claimMessage, giveBackClaim } from '../claims';
import type { Context } from '../context';
import { today, zoneOf } from '../person-day';
import { sendPushOnce } from '../push-message';
import { voiceIn } from '../texts';
import type { Measured } from '../wellness';
import { settingsOf } from './person';
import { Unsent } from './unsent';

/**
 * Kept as JSON text, because `#find` compares it with the metadata of rows as a plain string.
 */
const OPEN = JSON.stringify(OPEN_NIGHT);

interface Found extends ReminderText {
  /** The server or device that sends the message claims it under this key for this day. */
  key: string;
  day: DateKey;
  priority?: number;
}

/** Tells people through their push services what was measured, once it comes in. */
export class News {
  #heard: Measured[] = [];
  /** The measurements whose messages the push service didn't accept. */
  readonly #missed: Unsent;

  constructor(private readonly context: Context) {
    this.#missed = new Unsent(context.config, 'news_missed');
    context.wellness.onmeasured = (measured) => this.#hear(measured);
  }

  tellMissed(now: number): void {
    // Each entry is a whole measurement as JSON. `list` drops those that first failed more than 15
    // minutes ago, so the attempts come to an end.
    for (const measured of this.#missed.list(now)) this.#hear(JSON.parse(measured));
  }

  #hear(measured: Measured): void {
    // Readings come by the dozen, so this waits to look at them together.
    if (!this.#heard.length) setImmediate(() => this.#tellAll());
    // An empty list means that no look is planned yet, so this has to follow the check above.
    this.#heard.push(measured);
  }

  #tellAll(): void {
    const heard = this.#heard;
    // With a fresh list in place, the next measurement plans a new look.
    this.#heard = [];
    if (!this.context.sql.database.isOpen) return;
    for (const owner of new Set(heard.map((one) => one.owner))) {
      const own = heard.filter((one) => one.owner === owner);
      this.#tell(owner, own).catch((error) => console.error('[reminders]', error));
    }
  }

  async #tell(owner: number, heard: Measured[]): Promise<void> {
    const wishes = settingsOf(this.context, owner);
    const service = readyService(wishes);
    if (!service) return;
    const to = { owner, service, settings: { ...wishes } };
    let isTold = true;
    for (const { key, day, title, body, priority = 5 } of this.#find(owner, heard, wishes)) {
      // On a new attempt this skips the messages that were delivered the first time, as their
      // claims still stand.
      if (!claimMessage(this.context, owner, key, day)) continue;
      await sendPushOnce(this.context, to, { title, message: body, priority }).catch((error) => {
        isTold = false;
        // Now this server or a device can send the message later.
        giveBackClaim(this.context, owner, key);
        console.warn('[reminders] not told, tried again:', (error as Error).message);
      });
    }
    // One failed message keeps all measurements of this round. The JSON text is the key, so a
    // measurement that was read back from the list finds its own entry. `add` leaves the time of
    // an existing entry alone, so further failures don't extend the 15 minutes.
    for (const one of heard.map((measured) => JSON.stringify(measured)))
      if (isTold) this.#missed.delete(one);
      else this.#missed.add(one, Date.now());
  }

  #find(owner: number, heard: Measured[], wishes: StoredSettings): Found[] {
    const { wellness } = this.context;
    const voice = voiceIn(wishes.language);
    const day = today(this.context, owner);
    const found: Found[] = [];

    const measuredToday = heard.filter(({ date, workout }) => date === day && !workout);
    // If only workouts or other days came in, no rows are read.
    const rows = measuredToday.length ? wellness.between(owner, addDays(day, -30), day) : [];
    const readings = readingsBySource(rows);
    // A phone itself shows a notification about the steps that it has counted.
    const wantsSteps = wishes.notifStepGoal || wishes.notifGoalCelebrations;
    if (wantsSteps && measuredToday.some(({ source }) => source !== 'health_connect')) {
      const steps = readingOf(readings, day, 'steps');
      const goal = goalValueForDate(wishes.goals.steps, day);
      const hour = hourIn(zoneOf(this.context, owner), Date.now());
      const news = stepNews(steps, goal, hour, voice);
      if (news && stepSwitch(news, wishes)) found.push({ ...news, day });
    }
    // The steps above are read from all rows, but alerts leave out those marked as an open night.
    const final = readingsBySource(rows.filter(({ metadata }) => metadata !== OPEN));
    const alert = wishes.notifWellnessAlerts && bodyAlert(final, day, wishes, voice);
    if (alert) found.push({ ...alert, key: BODY_ALERT, day });

    if (wishes.notifWorkoutSummary)
      for (const { source, date, workout: id } of heard) {
        // Day keys compare as text: if today is 2026-03-05, a workout of 2026-03-04 still counts
        // and one of 2026-03-03 doesn't.
        const workout = id && date >= addDays(day, -1) && wellness.workout(owner, source, id);
        if (!workout) continue;
        const message = workoutMessage(workout as WorkoutDraft, wishes, voice);
        // The claim is for the workout's own day, so an attempt after midnight meets the same
        // claim.
        found.push({ ...message, key: workoutClaim(workout), day: date });
      }
    return found;
  }
}
