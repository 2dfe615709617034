import type { ServerId, RowId } from '@/domain/ids';
import type { Readings, ReadingSource } from '@/domain/readings';
import type {
  ActivityDraft,
  ActivityEntry,
  ActivityPolicy,
  ActivitySum,
  AppConfig,
  CurrentUser,
  DateKey,
  DiaryDay,
  DiaryWritePayload,
  Food,
  FoodDraft,
  Meal,
  MealDraft,
  SharingStatus,
  WellnessReading,
} from '@/domain/records';
import type { RecordedWorkout } from '@/domain/wire';

/** An answer that only says that the request has succeeded. Its content doesn't matter. */
export type Acknowledgement = unknown;

export interface ShareUser {
  id: number;
  username: string;
  full_name?: string | null;
}

/** What can be imported: records in the form in which screens have them. */
export type Importable = Partial<
  Record<'foodList' | 'meals' | 'recipes' | 'diary' | 'activity' | 'fasts', object[]>
> &
  Record<string, unknown>;

/**
 * The user's data, the same for every screen in all three ways of running. Reads and writes reject
 * if they fail. No failure looks like an empty list or an empty day, except in the lists of what
 * others share.
 */
export interface ZvApi {
  getFoods(): Promise<Food[]>;
  getGroupFoods(): Promise<Food[]>;
  /** Null if there is none, but a server rejects. */
  getFood(id: RowId): Promise<Food | null>;
  createFood(food: FoodDraft): Promise<Food>;
  updateFood(id: RowId, food: FoodDraft): Promise<Food>;
  deleteFood(id: RowId): Promise<Acknowledgement>;
  shareFood(id: RowId, visibility: string, userIds: number[]): Promise<Acknowledgement>;
  /** The id is that of a food that somebody else shares, so it is a server id. */
  copyFood(id: ServerId): Promise<Food>;
  markFoodUsed(id: RowId, date: DateKey): Promise<Acknowledgement>;

  getMeals(): Promise<Meal[]>;
  getRecipes(): Promise<Meal[]>;
  getGroupMeals(): Promise<Meal[]>;
  getGroupRecipes(): Promise<Meal[]>;
  /** Null if there is none, but a server rejects. */
  getMeal(id: RowId): Promise<Meal | null>;
  createMeal(meal: MealDraft): Promise<Meal>;
  updateMeal(id: RowId, meal: MealDraft): Promise<Meal>;
  deleteMeal(id: RowId): Promise<Acknowledgement>;
  shareMeal(id: RowId, visibility: string, userIds: number[]): Promise<Acknowledgement>;
  copyMeal(id: ServerId): Promise<Meal>;
  markMealUsed(id: RowId, date: DateKey): Promise<Acknowledgement>;

  /** Returns an empty day if nothing was logged, and rejects if it can't be read. */
  getDiaryDate(date: DateKey): Promise<DiaryDay>;
  /** Only `changeDay` calls this. */
  saveDiaryDate(date: DateKey, day: DiaryWritePayload): Promise<DiaryDay>;
  getAllDiary(): Promise<DiaryDay[]>;
  setDiaryCompletion(date: DateKey, completed: boolean): Promise<{ completed_at: string | null }>;
  setDiaryMealCompletion(
    date: DateKey,
    slot: number,
    completed: boolean,
  ): Promise<{ completed_meals: number[] }>;

  getActivity(date: DateKey): Promise<ActivityEntry[]>;
  getActivityRange(from: DateKey, to: DateKey): Promise<ActivityEntry[]>;
  getActivitySum(date: DateKey, policy?: ActivityPolicy): Promise<ActivitySum>;
  createActivity(entry: ActivityDraft): Promise<ActivityEntry>;
  updateActivity(id: RowId, changes: Partial<ActivityDraft>): Promise<ActivityEntry | null>;
  deleteActivity(id: RowId): Promise<Acknowledgement>;

  getLatestWellness(metric: string): Promise<WellnessReading | null>;
  /**
   * Returns what watch, scale and phone have measured in a range of days, each source by itself. A
   * source that didn't answer is missing, and if none did, it rejects. With `sources` only these
   * are asked, but a phone returns all that it has.
   */
  getReadings(from: DateKey, to: DateKey, sources?: readonly ReadingSource[]): Promise<Readings>;
  /** Returns the workouts that were recorded on a day, the latest first. */
  getWorkouts(date: DateKey): Promise<RecordedWorkout[]>;
  getUsersList(): Promise<ShareUser[]>;
  getAppConfig(): Promise<AppConfig>;
  getSharingStatus(): Promise<SharingStatus>;
  updateProfile(profile: Partial<CurrentUser>): Promise<{ user: CurrentUser }>;
  /** Returns the address of the stored picture. */
  uploadImage(file: File): Promise<string>;

  /**
   * Adds records and deletes none. Importing the same export twice changes nothing more. A server
   * takes all records or none, a phone alone does so for each list. Pictures in the records are
   * stored first.
   */
  importData(content: Importable): Promise<Acknowledgement>;

  /** For any other path under `/api/`. A phone handles fasts, measurements and estimates itself. */
  get<Answer>(path: string): Promise<Answer>;
  post<Answer>(path: string, body?: unknown): Promise<Answer>;
  put<Answer>(path: string, body?: unknown): Promise<Answer>;
  patch<Answer>(path: string, body?: unknown): Promise<Answer>;
  del<Answer>(path: string): Promise<Answer>;
}
