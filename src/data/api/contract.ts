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

/** "It is done." Any JSON will do. */
export type Acknowledgement = unknown;

export interface ShareUser {
  id: number;
  username: string;
  full_name?: string | null;
}

/** What an export holds, or a list of foods: records as screens have them. */
export type Importable = Partial<
  Record<'foodList' | 'meals' | 'recipes' | 'diary' | 'activity' | 'fasts', object[]>
> &
  Record<string, unknown>;

/**
 * The user's data, the same for every screen in every runtime mode. Reads and writes reject when
 * they fail; nothing here answers an empty list or an empty day in place of a failure, but for the
 * lists that a screen shows as "others share".
 */
export interface ZvApi {
  getFoods(): Promise<Food[]>;
  getGroupFoods(): Promise<Food[]>;
  /** null when there is none; a server refuses. */
  getFood(id: RowId): Promise<Food | null>;
  createFood(food: FoodDraft): Promise<Food>;
  updateFood(id: RowId, food: FoodDraft): Promise<Food>;
  deleteFood(id: RowId): Promise<Acknowledgement>;
  shareFood(id: RowId, visibility: string, userIds: number[]): Promise<Acknowledgement>;
  /** The id names a food that somebody else shares: a server id. */
  copyFood(id: ServerId): Promise<Food>;
  markFoodUsed(id: RowId, date: DateKey): Promise<Acknowledgement>;

  getMeals(): Promise<Meal[]>;
  getRecipes(): Promise<Meal[]>;
  getGroupMeals(): Promise<Meal[]>;
  getGroupRecipes(): Promise<Meal[]>;
  /** null when there is none; a server refuses. */
  getMeal(id: RowId): Promise<Meal | null>;
  createMeal(meal: MealDraft): Promise<Meal>;
  updateMeal(id: RowId, meal: MealDraft): Promise<Meal>;
  deleteMeal(id: RowId): Promise<Acknowledgement>;
  shareMeal(id: RowId, visibility: string, userIds: number[]): Promise<Acknowledgement>;
  copyMeal(id: ServerId): Promise<Meal>;
  markMealUsed(id: RowId, date: DateKey): Promise<Acknowledgement>;

  /** A day never written is an empty day; a failed read rejects. */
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
   * What watch, scale and phone have measured on the days of a range, each source by itself. One that
   * could not be asked is missing; when none could, it rejects. Named sources are asked alone, but by a
   * phone, which has them all at hand.
   */
  getReadings(from: DateKey, to: DateKey, sources?: readonly ReadingSource[]): Promise<Readings>;
  /** What was recorded on a day, the latest first. */
  getWorkouts(date: DateKey): Promise<RecordedWorkout[]>;
  getUsersList(): Promise<ShareUser[]>;
  getAppConfig(): Promise<AppConfig>;
  getSharingStatus(): Promise<SharingStatus>;
  updateProfile(profile: Partial<CurrentUser>): Promise<{ user: CurrentUser }>;
  /** Answers the stored picture's address. */
  uploadImage(file: File): Promise<string>;

  /**
   * Adds records to those that are there and takes nothing away; the same export twice is the same as
   * once. A server takes all of them or none, a phone alone each list. Pictures in the records go first.
   */
  importData(content: Importable): Promise<Acknowledgement>;

  /** Any other path under `/api/`; the phone answers fasts, wellness reads and estimates itself. */
  get<Answer>(path: string): Promise<Answer>;
  post<Answer>(path: string, body?: unknown): Promise<Answer>;
  put<Answer>(path: string, body?: unknown): Promise<Answer>;
  patch<Answer>(path: string, body?: unknown): Promise<Answer>;
  del<Answer>(path: string): Promise<Answer>;
}
