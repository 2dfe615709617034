/*
 * Turns what the model passes to two tools into stored diary data: an exercise entry, or a row
 * with just calories and macros. Both check their display setting first, then parse the untyped
 * arguments, write, and answer with values taken from the stored entry. Exercise is saved here
 * through `addActivity`, with its own abort checks and chat line, while quick calories leave both
 * to `logEntry`. Errors thrown on the way become the model's answer, so their texts tell it what
 * to ask the user.
 */
import { settings } from '@/app/settings';
import { addActivity, latestWeight } from '@/day';
import {
  above0,
  dateToLog,
  mealSaid,
  textSaid,
  wholeAbove0,
  type Args,
} from '@/domain/assistant/arguments';
import { quickCalories } from '@/domain/entry';
import type { ActivitySource } from '@/domain/records';
import { translate } from '@/i18n';
import { loggedLine } from '../logged-line';
import { todaysDate } from '../today';
import { mealNames } from '../words';
import { fields, flag, hasPicture, number, text, type Tool } from './tool';
import { logEntry } from './write';

const SOURCES: readonly ActivitySource[] = [
  'ai_estimated',
  'user_stated',
  'compendium',
  'manual_form',
];

/** Tells the model what is missing for an estimate. */
async function whyNoEstimate(): Promise<string> {
  // The setting is tested before the weight, so nothing is read from the diary when estimates are
  // off.
  if (!settings.activityAutoEstimate.get())
    return 'Auto-estimation is off. Ask the user for a calorie number, or have them enable Settings → AI Assistant → Estimate activity calories.';
  const weight = await latestWeight();
  if (!weight)
    return 'Cannot estimate — the weight of the user is not known. Ask them to log their weight in the diary, or to supply a calorie number directly.';
  // With a weight of 78 kg, MET 8 and 30 minutes, the model should arrive at 8 × 78 × 30 / 60 =
  // 312 kcal. The calculation is left to the model, which has to call the tool again with the
  // result.
  return `Estimation needs a non-zero kcal value. Compute kcal = MET × ${weight} kg × minutes / 60 and call again with kcal set.`;
}

async function activitySaid(args: Args) {
  const name = textSaid(args.name, 80);
  if (!name) throw new Error('Activity name required.');
  // A source outside `SOURCES`, such as "a note", is stored as `manual_form` instead of failing
  // the call.
  const source = SOURCES.find((one) => one === args.source) ?? 'manual_form';
  const kcal = wholeAbove0(args.kcal);
  // Missing and zero calories both end here. The reason is looked up only for `ai_estimated`,
  // since that lookup may have to read the weight.
  if (!kcal)
    throw new Error(
      source === 'ai_estimated' ? await whyNoEstimate() : 'kcal must be a positive integer.',
    );
  // These two are optional, so a bad value doesn't stop the entry: a duration of "long" or -5
  // becomes null, and a MET of 40 is cut to 25.
  const { met, duration_min: minutes } = args;
  return {
    date: dateToLog(args.date, todaysDate()),
    name,
    kcal,
    source,
    duration_min: typeof minutes === 'number' && minutes >= 0 ? Math.round(minutes) : null,
    distance: textSaid(args.distance, 40) || null,
    met: typeof met === 'number' && Number.isFinite(met) ? Math.min(25, Math.max(0, met)) : null,
    is_template: !!args.is_template,
  };
}

export const add_activity_entry: Tool = {
  description:
    'Log an exercise entry to the diary\'s Activity section when the user describes a workout ("I hiked 10 miles"). Each entry offsets the day\'s calorie goal by the user\'s policy. A calorie number that the user gave goes in `kcal` with source "user_stated"; a number that you estimated from the body weight, the MET value and the duration goes with source "ai_estimated", and you MUST tell the user the estimate so they can correct it. Do NOT call this tool if the activityAutoEstimate setting is off and the user did not supply a calorie number — ask them for one instead.',
  parameters: fields(
    {
      date: text('Day of the activity (YYYY-MM-DD). Omit for today.'),
      name: text('A short label such as "Morning hike".'),
      kcal: number('Calories burned (positive integer).'),
      duration_min: number('Duration in minutes.'),
      distance: text('Free text such as "10 mi" or "5 km".'),
      source: text(
        '"user_stated" when the user gave the calories, "ai_estimated" when you did, "compendium" for a matched MET-scored activity.',
      ),
      met: number(
        'Optional 2024 Adult Compendium MET value for the activity (running 8 km/h = 8.3, cycling 20 km/h = 8.0, yoga hatha = 2.5). Pass it when the activity clearly maps to a standard value, so that the calories can be recomputed when the weight changes; omit it for ambiguous or free-form activities.',
      ),
      is_template: flag(
        'true ONLY when the user explicitly asks to save a reusable template (default false).',
      ),
    },
    'name',
    'kcal',
  ),
  async run(args, { signal, onWritten }) {
    if (!settings.diaryShowActivity.get())
      throw new Error(
        'Activity logging is disabled. The user must turn on Settings → Diary → Show activity section before you can log activity.',
      );
    const said = await activitySaid(args);
    // `activitySaid` may have waited for the weight, and `addActivity` isn't given the signal.
    // This is therefore the last point where a cancelled turn can still keep the entry from being
    // saved.
    signal.throwIfAborted();
    const entry = await addActivity(said).catch((cause: Error) => {
      throw new Error(`Failed to save activity: ${cause.message}`, { cause });
    });
    const { date, name, kcal } = entry;
    const place = translate('diary.activity.section');
    // An abort during the save doesn't take the entry back; it only keeps the line out of the
    // chat.
    if (!signal.aborted) onWritten(loggedLine({ kcal, place, name, date }));
    return {
      ok: true,
      date,
      name,
      kcal,
      source: said.source,
      met: said.met,
      is_template: said.is_template,
    };
  },
};

export const log_quick_calories: Tool = {
  description:
    'Log a diary row with only a calorie number (and optionally protein, carbs and fat), no food and no portion. Use this STRICTLY when the user gives a kcal number WITHOUT naming a food; a named food goes to log_food instead. Convert kJ yourself (1 kcal = 4.184 kJ). Returns { error } if the user has disabled Quick Calories in Settings → Diary.',
  parameters: fields(
    {
      meal: number(
        'Meal index per the YOUR MEALS list in the system prompt. NEVER hardcode 0=breakfast/1=lunch/etc.',
      ),
      kcal: number(
        'Calories as a positive integer in kcal. If the user said kJ, convert: kcal = kj / 4.184.',
      ),
      name: text('At most 60 characters. "Quick Calories" when omitted.'),
      protein_g: number('Grams of protein, ONLY if the user stated them (do not estimate).'),
      carbs_g: number('Grams of carbs, ONLY if the user stated them (do not estimate).'),
      fat_g: number('Grams of fat, ONLY if the user stated them (do not estimate).'),
      date: text('YYYY-MM-DD. Omit for today.'),
    },
    'kcal',
  ),
  // The opposite of the condition on `propose_quick_calories`: with a picture in the messages, the
  // model gets the card to propose instead of this direct write.
  isOffered: (turn) => !hasPicture(turn),
  async run(args, turn) {
    if (!settings.showQuickCalories.get())
      throw new Error(
        'Quick Calories logging is disabled. The user must turn on Settings → Diary → Show Quick Calories Button before you can log a quick entry.',
      );
    const said = wholeAbove0(args.kcal);
    if (!said) throw new Error('kcal must be a positive integer.');
    // The number of meals is needed to settle the index. With three meals and no `meal` argument,
    // the entry goes to index 2, the last one.
    const place = mealSaid(args.meal, mealNames().length);
    // Kept under the names the model uses, because the result repeats them, while `quickCalories`
    // takes the same values under other names.
    const macros = {
      protein_g: above0(args.protein_g),
      carbs_g: above0(args.carbs_g),
      fat_g: above0(args.fat_g),
    };
    const food = quickCalories({
      kcal: said,
      name: textSaid(args.name, 60),
      proteins: macros.protein_g,
      carbohydrates: macros.carbs_g,
      fat: macros.fat_g,
    });
    // The values reported below come from the stored entry, with its calories rounded, and not
    // from the arguments. A date such as 2026-02-30 is replaced by today before the write.
    const { entry, date, meal, meal_name, kcal } = await logEntry(
      food,
      place,
      dateToLog(args.date, todaysDate()),
      turn,
    ).catch((cause: Error) => {
      throw new Error(`Failed to log quick calories: ${cause.message}`, { cause });
    });
    return { ok: true, date, meal, meal_name, kcal, name: entry.name, ...macros };
  },
};
