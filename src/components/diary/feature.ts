import type { Component } from 'svelte';
import type { StoredSettings } from '@/app/settings';
import type { Action } from '@/components/ui/ActionSheet.svelte';
import type { Lookup, TextKey } from '@/i18n';
import type { DateKey, DiaryItem } from '@/domain/records';
import type { Diary } from './diary.svelte';
import type { Meal } from './shown-day.svelte';

/** Where a feature may stand on the diary, and what its component is given there. */
interface Places {
  /** Beside the title, where there is no room for the widgets. */
  headerButton: object;
  /** In the button that names the date. */
  dateMark: object;
  /** Below the date; it stays at the top with it. */
  headerStrip: object;
  beforeMeals: object;
  afterMeals: object;
  /** Draws nothing: it reacts to what a hand or a mouse does with the cards and entries in `area`. */
  overMeals: { area: HTMLElement };
  /** Beside the name of every meal. */
  mealMark: { meal: Meal };
  /** In the header of every meal's card. */
  mealButton: { meal: Meal };
  /** A card among the widgets; a phone doesn't even load it. */
  widget: object;
  /** In the dock: a thin bar, a word beside the day's energy, a row of its open panel. */
  dockBar: object;
  dockText: object;
  dockPanel: object;
}
export type Place = keyof Places;
export type PartProps<Where extends Place> = Places[Where];

type Switch = {
  [Key in keyof StoredSettings]: StoredSettings[Key] extends boolean ? Key : never;
}[keyof StoredSettings];

/** A place without props takes only components that have none. */
type ExactProps<Props> = keyof Props extends never ? Record<string, never> : Props;

/**
 * A feature's component for one place. It is loaded after the first screen, and `room` is kept for it
 * until then.
 */
export interface Part<Props extends object> {
  load: () => Promise<{ default: Component<ExactProps<Props>> }>;
  /** The smallest width and height that it will have. */
  room?: string;
  /** The switch of this part alone. */
  setting?: Switch;
  /** true shows it only beside two columns of meals, false only beside one. Without it both have it. */
  wide?: boolean;
}

/** A text that is looked up when it is drawn. One that holds names or numbers is written by a function. */
export type Label = TextKey | ((t: Lookup) => string);
type Labelled = Omit<Action, 'label'> & { label: Label };

export interface MenuAction<Target> extends Labelled {
  /** Whether it is offered; without it the action always is. */
  fits?: (target: Target) => boolean;
  /** The date is that of the menu: the diary may have moved on. */
  run: (target: Target & { date: DateKey }, diary: Diary) => void;
}
export type EntryAction = MenuAction<{ item: DiaryItem }>;
export type MealAction = MenuAction<{ meal: Meal }>;

/** An action of an open menu, which knows the entry or the meal that it is for. */
export interface Choice extends Labelled {
  run: () => void;
}

/**
 * What may lie over the diary, by kind, with what it has to know. Each sheet adds its own:
 * `declare module '../feature' { interface Sheets { jump: object } }`.
 */
export interface Sheets {
  menu: { title: Label; choices: readonly Choice[] };
}
export type SheetKind = keyof Sheets;
export type Overlay = { [Kind in SheetKind]: { kind: Kind } & Sheets[Kind] }[SheetKind];
/** `sheet` stays the same for as long as the component lives. */
export interface SheetProps<Kind extends SheetKind> {
  sheet: Sheets[Kind];
  open: boolean;
}
export type LoadSheet<Kind extends SheetKind> = () => Promise<{
  default: Component<SheetProps<Kind>>;
}>;

export type Feature = { [Where in Place]?: Part<Places[Where]> } & {
  /** The switch of all its parts. */
  setting?: Switch;
  sheets?: { [Kind in SheetKind]?: LoadSheet<Kind> };
  entryActions?: () => Promise<{ entryActions: readonly EntryAction[] }>;
  mealActions?: () => Promise<{ mealActions: readonly MealAction[] }>;
};
