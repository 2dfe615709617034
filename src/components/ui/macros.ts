const macro = <Id extends string, Share extends string>(id: Id, share: Share) =>
  ({
    id,
    share,
    label: `diary_deep.${share}`,
    colour: `var(--${share})`,
    ink: `var(--${share}-strong)`,
  }) as const;

/** The three nutrients that contain energy, in the order in which they are shown. */
export const MACROS = [
  macro('proteins', 'protein'),
  macro('carbohydrates', 'carbs'),
  macro('fat', 'fat'),
] as const;
export type MacroId = (typeof MACROS)[number]['id'];

const PARTS: Record<string, MacroId> = {
  'saturated-fat': 'fat',
  sugars: 'carbohydrates',
  'added-sugars': 'carbohydrates',
  fiber: 'carbohydrates',
};

/** Returns the colour of the macro that a nutrient is a part of, or else the accent. */
export const nutrientColour = (id: string) =>
  MACROS.find((macro) => macro.id === (PARTS[id] ?? id))?.colour ?? 'var(--accent)';
