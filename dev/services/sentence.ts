/*
 * Turns a sentence about food into JSON with a meal and items, by rules alone. `parseSentence`
 * first looks for the sentence among the examples in the system prompt. Failing that, it takes out
 * the meal slot and hands each remaining part to `itemIn`, which reads quantity, unit and name
 * from left to right.
 */
import type { ParseResult, SaidKind } from '@/domain/smart-log/answer';

const NUMBERS: Record<string, number> = {
  a: 1,
  an: 1,
  one: 1,
  some: 1,
  two: 2,
  couple: 2,
  few: 2,
  three: 3,
  four: 4,
  half: 0.5,
};
const UNITS = /^(slice|cup|tbsp|tsp|oz|g|ml|l|piece|bowl|can|bottle|glass|sip)(e?s)?$/i;
const FILLERS = /^(i|just|had|ate|drank|was|for|my|please)$/i;
const NO_FOOD = /^(hello|hi|thanks|nothing)\b/i;

const EXAMPLE = /^Input: "(.*)"\nOutput: (.*)$/gm;
const SLOTS = /meal slots are: (\[.*\])/;

function itemIn(part: string): ParseResult['items'] {
  const words = part
    .replace(/(\d)([a-z])/gi, '$1 $2')
    .split(/\s+/)
    .filter((word) => word && !FILLERS.test(word));
  const first = words[0]?.toLowerCase() ?? '';
  // `Number` gives NaN for a word such as "oats", which is falsy, so the word stays and the
  // quantity becomes 1 below.
  const quantity = NUMBERS[first] ?? Number(first);
  if (quantity) words.shift();
  const unit = words.length > 1 && UNITS.test(words[0]!) ? words.shift()!.toLowerCase() : null;
  if (words[0] === 'of') words.shift();
  const said = words.join(' ');
  if (!said || NO_FOOD.test(said)) return [];
  const [, what = said, marked = 'food'] = /^(.*) (meal|recipe)$/.exec(said) ?? [];
  const kind = (said === 'water' ? 'water' : marked) as SaidKind;
  // Water in vessels is named after the vessel: "2 glasses of water" gets the name "glasses",
  // while "250ml water" stays "water".
  const isCounted = kind === 'water' && unit && !/^(ml|oz|l)$/.test(unit);
  return [{ name: isCounted ? unit : what, quantity: quantity || 1, unit, kind }];
}

/**
 * Splits a sentence into entries, as `system` describes it. Its examples get the answers that it
 * gives. Others are split at numbers, units and "and".
 */
export function parseSentence(system: string, sentence: string): string {
  const example = [...system.matchAll(EXAMPLE)].find(([, said]) => said === sentence);
  if (example) return example[2]!;
  const slots: string[] = JSON.parse(SLOTS.exec(system)?.[1] ?? '[]');
  const meal = slots.find((slot) => new RegExp(`\\b${slot}\\b`, 'i').test(sentence)) ?? null;
  // Takes a "for" along with the slot, so that no stray word is left in the name.
  const rest = meal ? sentence.replace(new RegExp(`(for )?\\b${meal}\\b`, 'i'), '') : sentence;
  const items = rest.split(/,\s*(?:and )?| and /).flatMap(itemIn);
  return JSON.stringify({ meal, items } satisfies ParseResult);
}
