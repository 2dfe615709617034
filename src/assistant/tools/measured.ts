/*
 * Answers the model's questions about measurements and workouts without writing anything. Wellness
 * and body data share `readingsOf`, which merges the chosen sources by day, converts the units and
 * shortens the result; workouts are loaded and reported one by one. A failed request as a whole
 * becomes an error through `orSay`, whereas a single silent source is named beside the readings of
 * the others.
 */
import { ZvApi } from '@/data/api';
import { getWorkouts } from '@/data/api/wellness';
import { dateToRead, type Args } from '@/domain/assistant/arguments';
import { readingsInBrief, readingsInUnits, reportWorkout } from '@/domain/assistant/measured';
import type { ReadingSource, WellnessByDate } from '@/domain/readings';
import { unitsSaid } from '../today';
import { dateRange, orSay, type Tool } from './tool';

/**
 * Returns the readings of several sources. If two have the same reading, the first source counts.
 * `error` names the sources that didn't answer, because otherwise it would look as if they had
 * measured nothing.
 */
async function readingsOf(args: Args, sources: readonly ReadingSource[]): Promise<object> {
  const asked = ZvApi.getReadings(dateToRead(args, 'from'), dateToRead(args, 'to'));
  const readings = await orSay('Could not read the measurements', asked);
  const days: WellnessByDate = {};
  // Values already present are spread last, so the order of `sources` decides. If Fitbit has 9000
  // steps and Garmin has 8500 steps and a stress of 30, the day keeps 9000 steps and gains the
  // stress value.
  for (const source of sources)
    for (const [date, values] of Object.entries(readings[source] ?? {}))
      days[date] = { ...values, ...days[date] };
  // A source that answered with an empty object isn't silent: it has no readings, which differs
  // from not having been read.
  const silent = sources.filter((source) => !readings[source]);
  return {
    ...readingsInBrief(readingsInUnits(days, unitsSaid())),
    ...(silent.length && { error: `Could not read the measurements of ${silent.join(' and ')}` }),
  };
}

export const get_wellness_data: Tool = {
  description:
    'Daily wellness and fitness metrics for a date range: steps, calories burned, distance, active minutes, sleep (duration, stages, score, efficiency), heart rate (resting, HRV, SpO2), respiratory rate, readiness, stress, skin temperature, VO2 max and more. Sources: Fitbit, Garmin and Health Connect.',
  parameters: dateRange,
  // Fitbit comes first, so its value wins where Garmin has the same reading for a day.
  run: (args) => readingsOf(args, ['fitbit', 'garmin']),
};

export const get_body_composition: Tool = {
  description:
    'Body composition from the Withings scale for a date range: weight, body fat %, muscle, bone and lean mass, body water %, fat mass, visceral fat, vascular and metabolic age, BMR, nerve health, ECG and segmental analysis.',
  parameters: dateRange,
  run: (args) => readingsOf(args, ['withings']),
};

export const get_workouts: Tool = {
  description:
    'Recorded workouts for a date range: activity name, duration, distance, calories, average and maximum heart rate, steps, and whether GPS route data exists.',
  parameters: dateRange,
  async run(args) {
    const asked = getWorkouts(dateToRead(args, 'from'), dateToRead(args, 'to'));
    const units = unitsSaid();
    const workouts = await orSay('Could not load workouts', asked);
    return workouts.map((workout) => reportWorkout(workout, units));
  },
};
