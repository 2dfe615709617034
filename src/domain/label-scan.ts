import { parseDecimal } from './arithmetic';
import { fieldText, typeNutrient, type FoodForm } from './food-form';
import { NUTRIMENTS } from './nutrients';
import { Nutrition } from './nutrition';
import { unitBasis } from './units';

/* Reads nutrition values from a photo of a label, with a language model. */

export const LABEL_SYSTEM = 'You are a nutrition label parser. Return JSON only.';

export const LABEL_PROMPT = `Extract nutrition facts from this label image.
Return ONLY a JSON object with these keys (omit keys you cannot read):
  name (string, product name), brand (string), portion (number), unit (string, one of g/ml/oz/fl oz/cup/tsp/tbsp/lb/kg/l/each),
  per_serving (boolean, true if the listed values are per serving, false if per 100g),
  calories (kcal), kilojoules (kJ),
  fat (g), saturated-fat (g), trans-fat (g), polyunsaturated-fat (g), monounsaturated-fat (g),
  carbohydrates (g), sugars (g), added-sugars (g), fiber (g),
  proteins (g),
  sodium (mg), salt (g), potassium (mg), cholesterol (mg),
  calcium (mg), iron (mg), magnesium (mg), zinc (mg), phosphorus (mg),
  vitamin-d (µg), vitamin-a (µg), vitamin-c (mg), vitamin-e (mg), vitamin-k (µg),
  b1 (mg), b2 (mg), b3 (mg), b6 (mg), b9 (µg), b12 (µg),
  caffeine (mg), alcohol (g)
Use numbers, not strings. Use the units specified, not the label's.
No commentary, no markdown — JSON only.`;

type Label = Record<string, unknown>;

/**
 * Returns the object in a model's answer, even if there are words around it. Returns null if there
 * is none.
 */
export function readLabel(reply: string): Label | null {
  const plain = reply.replace(/^\s*```(?:json)?\s*/i, '').replace(/\s*```\s*$/, '');
  for (const text of [plain, plain.slice(plain.indexOf('{'), plain.lastIndexOf('}') + 1)])
    try {
      const label: unknown = JSON.parse(text);
      return typeof label === 'object' && !Array.isArray(label) ? (label as Label | null) : null;
    } catch {
      // The text isn't JSON as a whole.
    }
  return null;
}

const textIn = (value: unknown) => (typeof value === 'string' ? value.trim() : '');

function valuesIn(label: Label): Map<string, number> {
  const read = NUTRIMENTS.map(({ id }) => [id, parseDecimal(label[id])] as const);
  const values = new Map(read.filter(([, amount]) => Number.isFinite(amount)));
  const kilojoules = values.get('kilojoules');
  if (kilojoules && !values.has('calories'))
    values.set('calories', Math.round(Nutrition.kjToKcal(kilojoules)));
  return values;
}

const PAIR = { sodium: 'salt', salt: 'sodium' };

/**
 * Fills in the form with the values of the label. Names and values that were changed since the
 * photo was taken stay.
 */
export function applyLabel(form: FoodForm, label: Label, photographed = form): FoodForm {
  const next = { ...form, values: { ...form.values }, derived: { ...form.derived } };
  for (const field of ['name', 'brand'] as const)
    if (textIn(label[field]) && form[field] === photographed[field])
      next[field] = textIn(label[field]);

  const unit = textIn(label.unit);
  const portion = parseDecimal(label.portion);
  if (label.per_serving === false) {
    next.portion = '100';
    next.unit = unitBasis(unit) === 'ml' ? 'ml' : 'g';
  } else {
    if (portion > 0) next.portion = fieldText(portion);
    if (unit) next.unit = unit;
  }

  const values = valuesIn(label);
  for (const [id, amount] of values) {
    if (form.values[id] !== photographed.values[id]) continue;
    const other = PAIR[id as keyof typeof PAIR];
    if (other && !values.has(other)) {
      // The old value was computed from the one that is being replaced.
      if (next.derived[other]) delete next.values[other];
      Object.assign(next, typeNutrient(next, id, fieldText(amount)));
    } else {
      next.values[id] = fieldText(amount);
      next.derived[id] = false;
    }
  }
  return next;
}
