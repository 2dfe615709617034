import { toKilograms } from './body-stats';
import { addDays } from './dates';
import { portionNutrition } from './nutrition';
import type { DateKey, DiaryDay } from './records';
import { straightLine } from './straight-line';

export interface AdaptiveTdee {
  ready: boolean;
  daysAvailable: number;
  daysRequired: number;
  windowDays: number;
  /** In kcal a day. This and all fields below are null until enough days are known. */
  tdee: number | null;
  trendKgPerWeek: number | null;
  confidence: number | null;
  weightSource: 'wellness' | 'manual' | 'mixed' | null;
  computedAt: string;
}
export interface WeightReading {
  date: DateKey;
  source: string;
  /** In kilograms. */
  value: number | null;
}
type Day = Pick<DiaryDay, 'date' | 'items' | 'body_stats'>;

const KCAL_PER_KG = 7700;
const BEST_SCALES = ['withings', 'fitbit', 'garmin', 'health_connect'];
const rank = (source: string) => (BEST_SCALES.indexOf(source) + 1 || Infinity) - 1;
const rounded = (value: number) => Math.round(value * 100) / 100;

function intakeOf(day?: Day): number | undefined {
  const eaten = (day?.items ?? []).reduce(
    (sum, { nutrition, quantity, ...early }) =>
      sum +
      Number(nutrition?.calories ?? portionNutrition(early).calories ?? 0) * Number(quantity ?? 1),
    0,
  );
  return eaten > 0 ? eaten : undefined;
}

function weightOf(day?: Day): number | undefined {
  const { weight, weight_unit } = day?.body_stats ?? {};
  const kg = toKilograms(Number(weight || NaN), weight_unit);
  return kg > 0 && Number.isFinite(kg) ? kg : undefined;
}

/** Fills in the days between two weighings, as if the weight had changed evenly. */
function interpolated(weights: (number | undefined)[]): (number | undefined)[] {
  const known = weights.flatMap((weight, place) => (weight === undefined ? [] : [place]));
  return weights.map((weight, place) => {
    const before = known.findLast((each) => each <= place);
    const after = known.find((each) => each >= place);
    if (weight !== undefined || before === undefined || after === undefined) return weight;
    const [from, to] = [weights[before]!, weights[after]!];
    return from + ((to - from) * (place - before)) / (after - before);
  });
}

interface ValidDay {
  /** The day's place in the window. It isn't its place in the list, which leaves out days without a log. */
  place: number;
  intake: number;
  weight: number;
}

/** A straight line through the weights: its slope for a day, and how well it fits (0 to 1). */
function trend(days: ValidDay[]): { slope: number; fit: number } {
  const { slope, level, at } = straightLine(days.map(({ place: x, weight: y }) => ({ x, y })));
  const variance = days.reduce((sum, { weight }) => sum + (weight - level) ** 2, 0);
  const missed = days.reduce((sum, { weight, place }) => sum + (weight - at(place)) ** 2, 0);
  return { slope, fit: variance ? Math.max(0, 1 - missed / variance) : 0 };
}

/**
 * What a person really burns a day: the energy that they ate, minus the part that changed their weight.
 * `today` is the date where the person lives.
 */
export function adaptiveTdee(
  days: Day[],
  readings: WeightReading[],
  today: DateKey,
  now: Date,
  { windowDays = 35, daysRequired = 21 } = {},
): AdaptiveTdee {
  const computedAt = now.toISOString();
  const dates = Array.from({ length: windowDays }, (_, day) =>
    addDays(today, day + 1 - windowDays),
  );
  const diary = new Map(days.map((day) => [day.date, day]));
  const measured = new Map<DateKey, WeightReading>();
  for (const reading of readings) {
    const known = measured.get(reading.date);
    if (!(reading.value! > 0) || (known && rank(known.source) <= rank(reading.source))) continue;
    measured.set(reading.date, reading);
  }

  const scales = dates.map((date) => measured.get(date)?.value ?? undefined);
  const manual = dates.map((date, day) => (scales[day] ? undefined : weightOf(diary.get(date))));
  const weights = interpolated(dates.map((_, day) => scales[day] ?? manual[day]));
  const valid = dates.flatMap((date, place): ValidDay[] => {
    // Today isn't over: its first bite would count as all that was eaten in a day.
    const intake = date === today ? undefined : intakeOf(diary.get(date));
    const weight = weights[place];
    return intake !== undefined && weight !== undefined ? [{ place, intake, weight }] : [];
  });
  const known = { daysAvailable: valid.length, daysRequired, windowDays, computedAt };
  if (valid.length < daysRequired)
    return {
      ready: false,
      ...known,
      tdee: null,
      trendKgPerWeek: null,
      confidence: null,
      weightSource: null,
    };

  const { slope, fit } = trend(valid);
  const intake = valid.reduce((sum, day) => sum + day.intake, 0) / valid.length;
  const byScales = scales.some(Boolean);
  return {
    ready: true,
    ...known,
    tdee: Math.round(intake - slope * KCAL_PER_KG),
    trendKgPerWeek: rounded(slope * 7),
    confidence: rounded(Math.min(0.95, Math.max(0.5, valid.length / windowDays / 2 + fit / 2))),
    weightSource: byScales ? (manual.some(Boolean) ? 'mixed' : 'wellness') : 'manual',
  };
}
