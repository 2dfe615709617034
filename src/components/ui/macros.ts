/** The three that hold the energy, in the order in which they are shown. */
export const MACROS = [
  { id: 'proteins', share: 'protein', label: 'diary_deep.protein', colour: 'var(--protein)' },
  { id: 'carbohydrates', share: 'carbs', label: 'diary_deep.carbs', colour: 'var(--carbs)' },
  { id: 'fat', share: 'fat', label: 'diary_deep.fat', colour: 'var(--fat)' },
] as const;
export type MacroId = (typeof MACROS)[number]['id'];

const PARTS: Record<string, MacroId> = {
  'saturated-fat': 'fat',
  sugars: 'carbohydrates',
  'added-sugars': 'carbohydrates',
  fiber: 'carbohydrates',
};

/** A nutrient is drawn in the colour of the macro that it is part of, any other in the accent. */
export const nutrientColour = (id: string) =>
  MACROS.find((macro) => macro.id === (PARTS[id] ?? id))?.colour ?? 'var(--accent)';
