import type { Component } from 'svelte';
import type { StoredSettings } from '@/app/settings';
import type { Action } from '@/components/ui/ActionSheet.svelte';
import type { Lookup, TextKey } from '@/i18n';
import type { DateKey, DiaryItem } from '@/domain/records';
import type { Diary } from './diary.svelte';
import type { Meal } from './shown-day.svelte';

/** The places of the diary where a feature can have a component, with the props that it gets there. */
interface Places {
  /** Beside the title, if there is no room for the widgets. */
  headerButton: object;
  /** In the button that names the date. */
  dateMark: object;
  /** Below the date, which stays at the top of the screen. */
  headerStrip: object;
  beforeMeals: object;
  afterMeals: object;
  /** Draws nothing. It reacts to touches and the mouse on the cards and entries in `area`. */
  overMeals: { area: HTMLElement };
  /** Beside the name of every meal. */
  mealMark: { meal: Meal };
  /** In the header of every meal's card. */
  mealButton: { meal: Meal };
  /** A card among the widgets. On phones it isn't even loaded. */
  widget: object;
  /** In the dock: a thin bar, a word beside the day's energy, and a row of the open panel. */
  dockBar: object;
  dockText: object;
  dockPanel: object;
}
export type DiaryPlace = keyof Places;
export type PartProps<Where extends DiaryPlace> = Places[Where];

type Switch = {
  [Key in keyof StoredSettings]: StoredSettings[Key] extends boolean ? Key : never;
}[keyof StoredSettings];

/** Makes sure that a component for a place without props has none. */
type ExactProps<Props> = keyof Props extends never ? Record<string, never> : Props;

/**
 * A feature's component for one place. It is loaded after the first screen. Until then `room` is
 * left free for it.
 */
export interface Part<Props extends object> {
  load: () => Promise<{ default: Component<ExactProps<Props>> }>;
  /** The smallest width and height that the component will have. */
  room?: string;
  /** The setting that switches only this part on and off. */
  setting?: Switch;
  /**
   * If true, it is shown only beside two columns of meals, and if false, only beside one. Without a
   * value it is always shown.
   */
  wide?: boolean;
}

/**
 * The key of a text, or a function if the text contains names or numbers. It is looked up when it
 * is drawn.
 */
export type Label = TextKey | ((t: Lookup) => string);
type Labelled = Omit<Action, 'label'> & { label: Label };

export interface MenuAction<Target> extends Labelled {
  /** Whether the action is offered. Without this function it always is. */
  fits?: (target: Target) => boolean;
  /** `date` is the day for which the menu was opened, because the diary may show another one by now. */
  run: (target: Target & { date: DateKey }, diary: Diary) => void;
}
export type EntryAction = MenuAction<{ item: DiaryItem }>;
export type MealAction = MenuAction<{ meal: Meal }>;

/** An action in an open menu. It knows its entry or meal already. */
export interface Choice extends Labelled {
  run: () => void;
}

/**
 * The kinds of sheets over the diary, each with the values that it needs. Every sheet adds its own:
 * `declare module '../feature' { interface Sheets { jump: object } }`.
 */
export interface Sheets {
  menu: { title: Label; choices: readonly Choice[] };
}
export type SheetKind = keyof Sheets;
export type DiarySheet = { [Kind in SheetKind]: { kind: Kind } & Sheets[Kind] }[SheetKind];
/** `sheet` stays the same as long as the component exists. */
export interface SheetProps<Kind extends SheetKind> {
  sheet: Sheets[Kind];
  open: boolean;
}
export type LoadSheet<Kind extends SheetKind> = () => Promise<{
  default: Component<SheetProps<Kind>>;
}>;

export type Feature = { [Where in DiaryPlace]?: Part<Places[Where]> } & {
  /** The setting that switches all parts of the feature on and off. */
  setting?: Switch;
  sheets?: { [Kind in SheetKind]?: LoadSheet<Kind> };
  entryActions?: () => Promise<{ entryActions: readonly EntryAction[] }>;
  mealActions?: () => Promise<{ mealActions: readonly MealAction[] }>;
};
