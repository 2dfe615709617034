import type { LocalId, RowId, ServerId } from './ids';

/** A local calendar day, "YYYY-MM-DD". */
export type DateKey = string;

/** Nutrient id to value per portion. `_derived` marks values worked out from others. */
export type NutritionMap = { [nutrient: string]: number } & { _derived?: Record<string, boolean> };

export interface AltUnit {
  abbr: string;
  /** Grams, or millilitres, of one such unit. */
  grams: number;
}

/** Where a record was imported from. */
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
  /** A loadable address, or the empty text. */
  imgUrl?: string;
  notes?: string | null;
  /** At most one for a food, any number for a meal; absent while unknown. */
  categories?: string[];
  favorite?: boolean | number;
  usage_count?: number;
  last_used_at?: DateKey | null;
  visibility?: string;
  server_id?: ServerId | null;
  created_at?: string;
  updated_at?: string;
  /** The name of whoever shares it with this user. */
  _shared_by?: string;
  /** Changed here, not yet on the server (web). */
  _pending?: boolean;
  /** The same for every try to make it, so that a server makes it once. */
  client_key?: string;
}

/** What a food is made or changed from. */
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
  /** The meal's place among the user's meal names. */
  meal: number;
  addedAt?: string;
  updatedAt?: string;
  type?: 'quick_calories';
  id?: RowId | null;
  /** null: the food existed on one device only when it was logged. */
  food_server_id?: ServerId | null;
  is_recipe?: boolean | number;
  /** The installation whose local id `id` is, for foods not yet on a server. */
  food_device?: string;
  name: string;
  brand?: string | null;
  /** The amount that `nutrition` describes; `quantity` counts such portions. */
  portion?: number | null;
  unit?: string | null;
  quantity?: number | null;
  nutrition: NutritionMap;
  notes?: string | null;
  imgUrl?: string | null;
  source?: string;
  source_meal_id?: number;
  /** The ingredients of a split recipe; they have no uuid of their own. */
  _splitItems?: SplitItem[];
  /** What a recipe is made of; only entries of early versions carry it. */
  items?: Ingredient[];
  /** As the food's, on a phone: read with the entry and not stored with it. */
  nutrition_basis?: 'g' | 'ml' | null;
  alt_units?: AltUnit[] | null;
  density_g_ml?: number | null;
  barcode?: string | null;
  category?: string | null;
}
export type SplitItem = Omit<DiaryItem, 'uuid' | 'meal'> & { uuid?: string; meal?: number };

export interface WaterLog {
  uuid: string;
  /** Whole millilitres. */
  amount: number;
  /** For display only. */
  time: string;
  /** Once edited. */
  updatedAt?: string;
}

export type BodyStats = Record<string, number | string | null>;

/** What every entry in a list of a day has. By its uuid all devices know it again. */
export interface ListEntry {
  uuid: string;
  addedAt?: string;
  /** Once edited. */
  updatedAt?: string;
}
interface DayList<Entry> {
  /** What databases and servers call a deleted entry of it. */
  tombstone: string;
  /** Never there: it carries the type. */
  entry?: Entry;
}
const listOf = <Entry extends ListEntry>(tombstone: string): DayList<Entry> => ({ tombstone });

/**
 * The lists that a day keeps. To add one, add a row: types, merging, storing, syncing, backing up and
 * restoring follow from this table, and the compiler names what else a list needs.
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

/** Of a deleted entry: the list that it was in. */
export const listOfTombstone = (kind: string): DayListName | undefined =>
  dayListNames.find((name) => dayLists[name].tombstone === kind);

/** Some value for each list of a day. */
export const eachList = <Made>(make: (name: DayListName) => Made): Record<DayListName, Made> =>
  Object.fromEntries(dayListNames.map((name) => [name, make(name)])) as Record<DayListName, Made>;

/** The lists of a day, each made by its name. */
export const makeLists = (make: (name: DayListName) => ListEntry[]): DayLists =>
  eachList(make) as DayLists;

/** What a day keeps beside its lists. The compiler names every place that a new field is missing from. */
export interface DayFields {
  /** In a change of a day null or the empty text: taken away. */
  body_stats: BodyStats;
  notes: string | null;
}
/** What is complete. These go to the server by themselves, not with the day. */
export interface DayMarks {
  completed_at: string | null;
  completed_meals: number[];
}
export type DayContent = DayLists & DayFields & DayMarks;

export type DeletedUuids = Record<DayListName, string[]>;

/** What every write of a day carries, on the phone, to the outbox and to the server. */
export interface DiaryWritePayload extends DayLists, DayFields {
  notes: string;
  deleted_uuids: DeletedUuids;
  /** The `updated_at` of the day that this one was made from; null when there was none. */
  made_from?: string | null;
  /** Where a browser has written the same change down, before the day was read. */
  written_at?: number;
}

/**
 * One day, the same in every backend, in `currentEntry` and in the edits of a day. Pictures keep the
 * address they are stored by: what draws one makes it loadable (`resolveAssetUrl`).
 */
export interface DiaryDay extends DayLists, Partial<DayFields>, Partial<DayMarks> {
  date: DateKey;
  body_stats: BodyStats;
  notes_updated_at?: string | null;
  id?: RowId;
  updated_at?: string;
  _pending?: boolean;
  /** It could not be read: here is only what was written to it on this device. */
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
  /** On a phone. */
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
  /** Worked out here, without the server. */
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
  /** On a phone. */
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

/** The phone's `user_id` of every row: its database holds one person's data at a time. */
export const LOCAL_USER_ID = 1 as LocalId & 1;

export interface Goal {
  /** One value for every day (absent counts as true), else one per weekday in `days`. */
  sharedGoal?: boolean;
  /** A minimum to reach instead of a maximum to keep under. */
  isMin?: boolean;
  /** Percent of the calorie goal; only nutrients that hold energy. */
  isPercent?: boolean;
  autoAdjust?: boolean;
  showInDiary?: boolean;
  showInStats?: boolean;
  /** Sunday first. */
  days?: (number | null)[];
  min?: number | null;
  max?: number | null;
}
/** Metric id to goal; energy always under `calories`, in kcal. */
export type Goals = Record<string, Goal>;

export interface GoalTemplate {
  /** When it was made, in milliseconds. */
  id: number;
  name: string;
  createdAt: string;
  goals: Goals;
  waterGoalMl?: number | null;
  goalCount?: number;
}

export interface NutrientDef {
  id: string;
  /** The key of a built-in one's name, or what the person calls their own: `$t(label, undefined, label)`. */
  label: string;
  unit: string;
  category?: string;
  default?: boolean;
  /** A main line of the nutrition label. */
  bold?: boolean;
  /** Daily value, for the percentages of the nutrition label. */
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
