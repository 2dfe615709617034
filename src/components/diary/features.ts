/*
 * Holds the table of the diary's features and derives two views from it: `featureRows`, for
 * reading the parts of any row by the general type, and `sheets`, for finding the loader of a
 * sheet by its kind. Loaders are functions around `import()`, so reading the table fetches no
 * component. The exact types of the rows also feed a check, at compile time, that no kind of sheet
 * lacks a loader.
 */
import type { Feature, LoadSheet, SheetKind } from './feature';

/**
 * Everything that the diary can do besides listing meals. Widgets, buttons and menus have the order
 * of these rows. Nothing of it is loaded for the first screen.
 */
export const features = [
  { sheets: { menu: () => import('./menu/MenuSheet.svelte') } },
  { sheets: { jump: () => import('./jump/JumpSheet.svelte') } },
  { headerStrip: { load: () => import('./week/WeekStrip.svelte'), room: '98px', wide: true } },
  {
    setting: 'fastingEnabled',
    beforeMeals: { load: () => import('./fasting/FastingCard.svelte'), room: '120px' },
  },
  {
    setting: 'diaryShowCompletion',
    headerStrip: { load: () => import('./completion/DayStatus.svelte'), room: '60px' },
    dateMark: { load: () => import('./completion/DateMark.svelte') },
    mealMark: { load: () => import('./completion/MealMark.svelte'), room: 'var(--target)' },
  },
  {
    setting: 'diaryRailShowSummary',
    widget: { load: () => import('./summary/DaySummaryWidget.svelte') },
  },
  {
    setting: 'waterShowInDiary',
    sheets: { water: () => import('./water/WaterSheet.svelte') },
    headerButton: { load: () => import('./water/HeaderButton.svelte'), room: 'var(--target)' },
    widget: { load: () => import('./water/WaterWidget.svelte'), setting: 'diaryRailShowWater' },
    dockBar: { load: () => import('./water/DockBar.svelte'), room: '3px' },
    dockText: { load: () => import('./water/DockText.svelte') },
    dockPanel: { load: () => import('./water/DockRow.svelte') },
  },
  {
    sheets: { summary: () => import('./summary/SummarySheet.svelte') },
    headerButton: { load: () => import('./summary/HeaderButton.svelte'), room: 'var(--target)' },
  },
  {
    sheets: { body: () => import('./body/BodySheet.svelte') },
    headerButton: { load: () => import('./body/HeaderButton.svelte'), room: 'var(--target)' },
    widget: { load: () => import('./body/BodyWidget.svelte'), setting: 'diaryRailShowBodyStats' },
  },
  {
    sheets: { amount: () => import('./amount/AmountSheet.svelte') },
    // For an entry of energy, this action opens the `energy` sheet of another row instead of
    // `amount`.
    entryActions: () => import('./amount/actions'),
  },
  { entryActions: () => import('./add/actions'), mealActions: () => import('./add/actions') },
  {
    sheets: { energy: () => import('./energy/EnergySheet.svelte') },
    mealButton: {
      // The setting belongs to this button and not to the row, because `editEntry` needs the
      // `energy` sheet for existing entries even if the button is switched off.
      load: () => import('./energy/QuickButton.svelte'),
      setting: 'showQuickCalories',
      room: 'var(--target)',
    },
  },
  { entryActions: () => import('./move/actions'), mealActions: () => import('./move/actions') },
  { overMeals: { load: () => import('./drag/Dragging.svelte'), wide: true } },
  {
    sheets: { copy: () => import('./copy/CopySheet.svelte') },
    // Both lists are in one module, which is loaded and run only once although two loaders name
    // it.
    entryActions: () => import('./copy/actions'),
    mealActions: () => import('./copy/actions'),
  },
  { entryActions: () => import('./select/actions') },
  { entryActions: () => import('./split/actions') },
  {
    sheets: { 'save-meal': () => import('./save-meal/SaveMealSheet.svelte') },
    mealActions: () => import('./save-meal/actions'),
  },
  {
    setting: 'diaryShowActivity',
    afterMeals: { load: () => import('./activity/DayActivity.svelte') },
    sheets: { exercise: () => import('./activity/ExerciseSheet.svelte') },
  },
  {
    setting: 'diaryRailShowActivity',
    widget: { load: () => import('./activity/ActivityWidget.svelte') },
  },
  {
    setting: 'diaryShowNotes',
    dateMark: { load: () => import('./notes/NotesMark.svelte') },
    afterMeals: { load: () => import('./notes/NotesCard.svelte') },
    widget: { load: () => import('./notes/NotesWidget.svelte'), setting: 'diaryRailShowNotes' },
  },
  { entryActions: () => import('./remove/actions'), mealActions: () => import('./remove/actions') },
] as const satisfies readonly Feature[];

/**
 * The same rows under the wider type, in which every part is optional, so that code can ask any
 * row for `sheets` or a place it may not have.
 */
export const featureRows: readonly Feature[] = features;

/**
 * Goes through the rows one by one: the row of `copy` gives `'copy'`, and a row without sheets
 * gives nothing.
 */
type KindOf<Row> = Row extends { sheets: infer Some } ? keyof Some : never;
/**
 * Accepts only `never`. If `jump` lost its row, `Exclude` would leave `'jump'` here, and the
 * compiler would refuse it.
 */
type None<Kind extends never> = Kind;
/** This doesn't compile while a kind of sheet has no component in the table. */
export type Undrawn = None<Exclude<SheetKind, KindOf<(typeof features)[number]>>>;

/**
 * `Object.assign` skips rows whose `sheets` is undefined. If two rows had the same kind, the later
 * one would win without an error. The cast itself checks nothing: that no kind is absent follows
 * from `Undrawn`.
 */
export const sheets = Object.assign({}, ...featureRows.map((row) => row.sheets)) as {
  [Kind in SheetKind]: LoadSheet<Kind>;
};
