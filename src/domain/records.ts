import type { LocalId, RowId, ServerId } from './ids';

/** A date in the local time zone, such as "2026-03-05". */
export type DateKey = string;

/** Values of one portion by nutrient. `_derived` marks values that were computed from others. */
export type NutritionMap = { [nutrient: string]: number } & { _derived?: Record<string, boolean> };

export interface AltUnit {
  abbr: string;
  /** The grams or millilitres in one of this unit. */
  grams: number;
}

/** The app and the record that this one was imported from. */
export interface Source {
  source_app?: string | null;
  source_external_id?: string | null;
  source_url?: string | null;
}

interface CatalogueRecord extends Source {
  name: string;
  nutrition: NutritionMap;
  portion?: number | null;
  unit?: string | null;
  /** The address of the picture, or the empty text. */
  imgUrl?: string;
  notes?: string | null;
  /** A food has one category at most, and a meal any number. Missing if they aren't known. */
  categories?: string[];
  favorite?: boolean | number;
  usage_count?: number;
  last_used_at?: DateKey | null;
  visibility?: string;
  server_id?: ServerId | null;
  created_at?: string;
  updated_at?: string;
  /** The name of the person who shares it. */
  _shared_by?: string;
  /** Changed in this browser, and not sent to the server yet. */
  _pending?: boolean;
  /** This key is the same at every try to create the record, so that the server creates it only once. */
  client_key?: string;
}

/** The content of a food that is created or changed. */
export interface FoodDraft extends CatalogueRecord {
  id?: RowId;
  brand?: string | null;
  barcode?: string | null;
  nutrition_basis?: 'g' | 'ml' | null;
  alt_units?: AltUnit[] | null;
  density_g_ml?: number | null;
}
export interface Food extends FoodDraft {
  id: RowId;
}

/** An ingredient: a food with the amount that is in the meal. */
export interface Ingredient extends FoodDraft {
  quantity?: number;
  food_server_id?: ServerId | null;
  food_device?: string;
}

export interface MealDraft extends CatalogueRecord {
  id?: RowId;
  items: Ingredient[];
  is_recipe?: boolean | number;
  servings?: number | null;
  import_warnings?: string[] | null;
}
/** A saved meal or, with `is_recipe`, a recipe. */
export interface Meal extends MealDraft {
  id: RowId;
}

/** One logged entry of a day. */
export interface DiaryItem {
  uuid: string;
  /** The number of the meal in the list of meal names. */
  meal: number;
  addedAt?: string;
  updatedAt?: string;
  type?: 'quick_calories';
  id?: RowId | null;
  /** Null if only one device knew the food when it was logged. */
  food_server_id?: ServerId | null;
  is_recipe?: boolean | number;
  /** The installation to which the local `id` belongs, as long as no server knows the food. */
  food_device?: string;
  name: string;
  brand?: string | null;
  /** The amount to which `nutrition` belongs. `quantity` says how many such portions there are. */
  portion?: number | null;
  unit?: string | null;
  quantity?: number | null;
  nutrition: NutritionMap;
  notes?: string | null;
  imgUrl?: string | null;
  source?: string;
  source_meal_id?: number;
  /** The ingredients of a split recipe. They have no uuid. */
  _splitItems?: SplitItem[];
  /** The ingredients of a recipe. Only entries of early versions have them. */
  items?: Ingredient[];
  /** On a phone, these are read from the food and not stored with the entry. */
  nutrition_basis?: 'g' | 'ml' | null;
  alt_units?: AltUnit[] | null;
  density_g_ml?: number | null;
  barcode?: string | null;
  category?: string | null;
}
export type SplitItem = Omit<DiaryItem, 'uuid' | 'meal'> & { uuid?: string; meal?: number };

export interface WaterLog {
  uuid: string;
  /** In whole millilitres. */
  amount: number;
  /** Only for showing it. */
  time: string;
  /** Missing if it was never edited. */
  updatedAt?: string;
}

export type BodyStats = Record<string, number | string | null>;

/** What every entry in a list of a day has. All devices recognise it by its uuid. */
export interface ListEntry {
  uuid: string;
  addedAt?: string;
  /** Missing if it was never edited. */
  updatedAt?: string;
}
interface DayList<Entry> {
  /** The name for deleted entries of this list in databases and on servers. */
  tombstone: string;
  /** Has no value. It only holds the type. */
  entry?: Entry;
}
const listOf = <Entry extends ListEntry>(tombstone: string): DayList<Entry> => ({ tombstone });

/**
 * The lists that a day keeps. To add one, add a row, and its column on the server (`schema.ts`):
 * types, merging, syncing, backups and restoring follow from this table, and the compiler names
 * anything else that a list needs.
 */
export const dayLists = {
  items: listOf<DiaryItem>('item'),
  water: listOf<WaterLog>('water'),
};
export type DayListName = keyof typeof dayLists;
export type DayLists = {
  [Name in DayListName]: NonNullable<(typeof dayLists)[Name]['entry']>[];
};
export const dayListNames = Object.keys(dayLists) as DayListName[];

/** Returns the list from which an entry was deleted. */
export const listOfTombstone = (kind: string): DayListName | undefined =>
  dayListNames.find((name) => dayLists[name].tombstone === kind);

/** Makes an object with a value for each list of a day. */
export const eachList = <Made>(make: (name: DayListName) => Made): Record<DayListName, Made> =>
  Object.fromEntries(dayListNames.map((name) => [name, make(name)])) as Record<DayListName, Made>;

/** Makes the lists of a day, each from its name. */
export const makeLists = (make: (name: DayListName) => ListEntry[]): DayLists =>
  eachList(make) as DayLists;

/**
 * What a day keeps besides its lists. If a new field is missing anywhere, the compiler names the
 * place. A figure needs no field: it is one of the `body_stats`.
 */
export interface DayFields {
  /** In a change of a day, null or the empty text deletes the value. */
  body_stats: BodyStats;
  notes: string | null;
}
/**
 * When the fields of an entry were edited, by name. Fields that are only right together share a time,
 * and `others` is that of all fields without their own.
 */
export type EditTimes = Record<string, string>;

/** When the fields of a day were written. Of two versions the later one counts. */
export interface DayTimes {
  /**
   * The times of edited entries, by uuid. They stand beside the entries, because other devices and
   * exports know only an entry's own fields. Without them an entry was edited as a whole.
   */
  edited_at: Record<string, EditTimes> | undefined;
  /** Contains deleted measurements, too. A measurement without a time counts as the oldest. */
  body_stats_at: Record<string, string> | undefined;
  notes_updated_at: string | null | undefined;
}
/** What is marked as complete. Marks are sent to the server separately from their day. */
export interface DayMarks {
  completed_at: string | null;
  completed_meals: number[];
}
export type DayContent = DayLists & DayFields & DayMarks;

export type DeletedUuids = Record<DayListName, string[]>;

/** What is written when a day is saved: to the phone's database, to the outbox and to the server. */
export interface DiaryWritePayload extends DayLists, DayFields, Partial<DayTimes> {
  notes: string;
  deleted_uuids: DeletedUuids;
  /** The day from which the change was made. Only what differs from it has changed. */
  made_from?: Partial<DiaryDay>;
  /** Where a browser has stored this change before the day was read. */
  draft?: Draft;
}

/** A change that waits in a browser's outbox until it is made from the day as the server has it. */
export interface Draft {
  /** Its place in the outbox. */
  seq: number;
}

/**
 * One day. It has the same form in every backend, in `currentEntry` and in edits. Pictures have the
 * address under which they are stored, so components call `resolveAssetUrl` before they show one.
 */
export interface DiaryDay
  extends DayLists, Partial<DayFields>, Partial<DayTimes>, Partial<DayMarks> {
  date: DateKey;
  body_stats: BodyStats;
  id?: RowId;
  updated_at?: string;
  _pending?: boolean;
  /** The day could not be read. This contains only what was logged on this device. */
  _unread?: boolean;
}

export type ActivitySource = 'compendium' | 'manual_form' | 'ai_estimated' | 'user_stated';
export interface ActivityDraft {
  date: DateKey;
  name: string;
  kcal: number;
  duration_min?: number | null;
  distance?: string | null;
  met?: number | null;
  is_template?: boolean | number;
  source?: ActivitySource;
}
export interface ActivityEntry extends ActivityDraft {
  id: RowId;
  /** Only on a phone. */
  server_id?: ServerId | null;
  created_at?: string;
  updated_at?: string;
  _pending?: boolean;
}

export type ActivityPolicy = 'wearable_wins' | 'manual_wins' | 'additive';
export interface ActivitySum {
  manual: number;
  wearable: number;
  effective: number;
  policy: ActivityPolicy;
  /** Computed on this device, without the server. */
  _stale?: boolean;
}

export interface Fast {
  id: RowId;
  start_at: string;
  end_at: string | null;
  goal_hours: number;
  notes?: string | null;
  created_at?: string | null;
  updated_at?: string;
  /** Only on a phone. */
  server_id?: ServerId | null;
  _pending?: boolean;
}

export interface WellnessReading {
  date: DateKey;
  value: number;
  source: string;
}

export interface AppConfig {
  food_sharing_enabled: boolean;
  session_hours?: number;
  registration_open?: boolean;
}

export interface SharingStatus {
  sharing_enabled?: boolean;
  enabled?: boolean;
  foods?: number;
  meals?: number;
  recipes?: number;
  bulk?: Partial<Record<string, { visibility?: string; user_ids?: number[] }>>;
}

export interface CurrentUser {
  id: number;
  username: string;
  full_name: string | null;
  nickname: string | null;
  role: 'admin' | 'user';
  email: string | null;
  avatar_url: string | null;
  birthday: string | null;
  gender: string | null;
  has_password?: boolean;
  created_at?: string;
}

/** The `user_id` of every row on a phone, because its database holds the data of one person. */
export const LOCAL_USER_ID = 1 as LocalId & 1;

export interface Goal {
  /**
   * Whether all days have the same goal. If it is missing, they do. Otherwise `days` has one for
   * each weekday.
   */
  sharedGoal?: boolean;
  /** Whether the goal is a minimum to reach instead of a maximum. */
  isMin?: boolean;
  /** Whether the value is in percent of the calorie goal. Only for nutrients that contain energy. */
  isPercent?: boolean;
  autoAdjust?: boolean;
  showInDiary?: boolean;
  showInStats?: boolean;
  /** One value for each weekday. Sunday comes first. */
  days?: (number | null)[];
  min?: number | null;
  max?: number | null;
}
/** The goals by metric. The goal for energy is always under `calories`, in kcal. */
export type Goals = Record<string, Goal>;

export interface GoalTemplate {
  /** The time at which it was created, in milliseconds. */
  id: number;
  name: string;
  createdAt: string;
  goals: Goals;
  waterGoalMl?: number | null;
  goalCount?: number;
}

export interface NutrientDef {
  id: string;
  /** The key of the name if it is built in, or else the name itself: `$t(label, undefined, label)`. */
  label: string;
  unit: string;
  category?: string;
  default?: boolean;
  /** Whether it is a main line of the nutrition label. */
  bold?: boolean;
  /** The daily value, for the percentages on the nutrition label. */
  dv?: number | null;
  subOf?: string;
}

export interface CustomUnit {
  abbr: string;
  full: string;
}

export interface WaterContainer {
  id: string;
  name: string;
  volumeMl: number;
}

/** A food category of the user: a plain name, or one with an emoji. */
export type Category = string | { name: string; label?: string };
