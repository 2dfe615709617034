/*
 * Gathers what the model is told about the person and their day, and offers today's date, units
 * and day digests to the tools as well. Everything is loaded side by side, and today's diary is
 * read once and shared between the diary text and the digests that streak and weight are taken
 * from. A part that fails to load is replaced by a word for unknown where possible, so that the
 * model doesn't mistake a failure for an empty day.
 */
import { get } from 'svelte/store';
import { currentUser } from '@/app/session';
import { getSetting, settings } from '@/app/settings';
import { ZvApi } from '@/data/api';
import { getWorkouts } from '@/data/api/wellness';
import { calorieGoalOf, dayDigests, latestWeight, readDigests } from '@/day';
import { toNumber } from '@/domain/arithmetic';
import { streakOf } from '@/domain/assistant/history';
import { readingsLine, workoutText } from '@/domain/assistant/measured';
import type { Situation } from '@/domain/assistant/prompt';
import * as told from '@/domain/assistant/summary';
import { localDateStr } from '@/domain/dates';
import { digestDay, type DayDigest } from '@/domain/day-digest';
import { wholeDay } from '@/domain/day';
import type { Readings } from '@/domain/readings';
import type { DateKey } from '@/domain/records';
import { now } from '@/platform/clock';
import { isNative } from '@/platform/native';
import { languageSaid, mealNames, pint } from './words';

/**
 * Goes by the app's clock and the local calendar day, so it can change between two calls around
 * midnight. Code that needs one date throughout should keep the result, as `situation` does.
 */
export const todaysDate = () => localDateStr(now());

/** The person's units. Without a choice distances are in kilometres here. */
export const unitsSaid = () => ({
  weightUnit: settings.weightUnit.get(),
  lengthUnit: settings.lengthUnit.get(),
  heightUnit: settings.heightUnit.get(),
  tempUnit: settings.tempUnit.get(),
  energyUnit: settings.energyUnit.get(),
  distUnit: getSetting('distUnit', 'km'),
});

const readToday = async () => wholeDay(todaysDate(), await ZvApi.getDiaryDate(todaysDate()));

/**
 * The digests of all days. They are read once, for the first question; today is read each time, because
 * another device may have logged something.
 */
export async function allDays(reading = readToday()): Promise<ReadonlyMap<DateKey, DayDigest>> {
  // A caller that is already reading today passes its promise, which spares a second request. If
  // today can't be read, the whole result fails, even when the older digests are there.
  const [day, days] = await Promise.all([reading, get(dayDigests) ?? readDigests()]);
  // Today comes last because a later entry of a Map replaces an earlier one with the same key. The
  // result is a new Map, so the stored digests stay as they were.
  return new Map([...days, [day.date, digestDay(day)]]);
}

/**
 * The sources of measurements, and whether the person uses them. A phone's own health data are stored with
 * Fitbit's.
 */
function sources() {
  const { fitbitEnabled, googleHealthEnabled, healthConnectEnabled } = settings;
  // Either setting makes the source count as Fitbit. Only when both are off and the phone's data
  // are on is the same source called Health Connect.
  const isFitbit = fitbitEnabled.get() || googleHealthEnabled.get();
  const isPhone = isNative && healthConnectEnabled.get();
  return [
    {
      source: 'fitbit',
      name: isPhone && !isFitbit ? 'Health Connect' : 'Fitbit',
      isOn: isFitbit || isPhone,
    },
    { source: 'garmin', name: 'Garmin', isOn: settings.garminEnabled.get() },
    { source: 'withings', name: 'Withings', isOn: settings.withingsEnabled.get() },
  ] as const;
}

async function wellnessText(date: DateKey): Promise<string> {
  const units = unitsSaid();
  // Each failure is caught by itself, so missing workouts don't cost the readings. Null means that
  // the workouts could not be loaded; an empty list means that there were none.
  const [readings, workouts] = await Promise.all([
    ZvApi.getReadings(date, date).catch((): Readings => ({})),
    getWorkouts(date, date).catch(() => null),
  ]);
  const asked = sources();
  // The first source is kept apart because the line about workouts goes between it and the others.
  const [first, ...others] = asked.map(({ source, name, isOn }) => {
    const days = readings[source];
    // Readings that exist are told even if their source is switched off now.
    if (days) return readingsLine(name, days[date], units);
    // A source that is off gives false, which the filter at the end removes. One that is on but
    // has no readings is called unknown.
    return isOn && `${name}: ${told.UNKNOWN}`;
  });
  // No workouts give an empty text and therefore no line. A failed load is mentioned only if some
  // source is on: to somebody without any tracker it would mean nothing.
  const done = workouts
    ? workouts.map((workout) => workoutText(workout, units)).join('; ')
    : asked.some(({ isOn }) => isOn) && told.UNKNOWN;
  const exercise = done && `Workouts today: ${done}`;
  return [first, exercise, ...others].filter(Boolean).join('\n');
}

/**
 * The weight is handed in because it comes from the diary's digests, not from the settings.
 */
function profile(weight: number): told.Profile {
  const user = get(currentUser);
  // Takes the first value that isn't blank, so the account goes before the local setting. A name
  // of only spaces in the account gives way to the local one, and with neither the result is an
  // empty text.
  const text = (...values: unknown[]) =>
    values.map((value) => String(value ?? '').trim()).find(Boolean) ?? '';
  return {
    fullName: text(user?.full_name, getSetting('localUserName')),
    nickname: text(user?.nickname, getSetting('localUserNickname')),
    born: text(user?.birthday, getSetting('dob')),
    gender: text(user?.gender, getSetting('gender')),
    height: toNumber(getSetting('height_cm')),
    weight,
    targetWeight: toNumber(getSetting('target_weight')),
    activity: text(getSetting('activity')),
  };
}

/** Collects what the model is told about the person and their day. What can't be loaded is called unknown. */
export async function situation(): Promise<Situation> {
  const date = todaysDate();
  const units = unitsSaid();
  const reading = readToday();
  const names = mealNames();
  const digests = allDays(reading);
  // `latestWeight` gets the promise itself and waits for it on its own. The digests include today,
  // so when today's diary fails, `day` and `days` are both null and the streak is unknown too.
  const [day, goal, days, weight, wellness] = await Promise.all([
    reading.catch(() => null),
    calorieGoalOf(date),
    digests.catch(() => null),
    latestWeight(digests),
    wellnessText(date),
  ]);
  // A weight of 0 stands for none known.
  const person = profile(weight ?? 0);
  return {
    assistantName: settings.aiAssistantName.get(),
    givesInsights: settings.aiGoalInsights.get(),
    today: date,
    userName: told.nameOf(person),
    profile: told.profileText(person, date, units),
    diary: day ? told.diaryText(day, names, units.energyUnit) : `Food: ${told.UNKNOWN}`,
    goals: told.goalsText(settings.goals.get(), date, goal, units.energyUnit),
    water: day ? told.waterText(day) : told.UNKNOWN,
    streak: days ? told.streakText(streakOf(days, date)) : told.UNKNOWN,
    stats: day ? told.statsText(day, units.weightUnit) : '',
    wellness,
    mealNames: names,
    pint: pint(),
    language: languageSaid(),
    units,
  };
}
