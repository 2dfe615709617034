/*
 * Declares each setting as one row with its default, the place where it is kept and whether it has
 * a store, then derives key types and key sets from those rows. Small helpers build the rows, and
 * their literal types tell the compiler which settings have a store, just as `store` tells
 * `stores.ts` at run time. A new setting therefore needs only a row here: `StoredSettings` and the
 * sets at the end pick it up. The sets are worked out once, when the module loads, so changing the
 * table afterwards wouldn't change them.
 */
import type { PushServiceId } from '@/domain/push-services';
import { USUAL_MEALS } from '@/domain/usual-meals';
import type {
  ActivityPolicy,
  Category,
  CustomUnit,
  GoalTemplate,
  Goals,
  NutrientDef,
  WaterContainer,
} from '@/domain/records';
import type { WaterUnit } from '@/domain/water';

/**
 * `Store` is a type parameter so that a row can carry the literal `true` or `false`. A row typed
 * with plain `boolean` would drop out of `StoredSettings`, because `boolean` doesn't extend
 * `true`, although `stores.ts` would still create its store.
 */
interface Setting<Value, Store extends boolean = boolean> {
  /**
   * Comes last: a store uses it if nothing is stored and `DEFAULTS` in `stores.ts` has no answer
   * either. The stores and `usualSettings` receive this very object, not a copy, so changing a
   * list in place would change the default too.
   */
  fallback: Value;
  /**
   * `synced` settings follow their user to every device. `device` settings belong to this device,
   * whoever uses it. `local` settings belong to the user, but only on this device.
   */
  kept: 'synced' | 'device' | 'local';
  /** Whether there is an observable store for it. Other settings are read and written by key. */
  store: Store;
  /** Kept encrypted, never in plain storage, logs or exports. */
  secret?: boolean;
}

/**
 * Takes its arguments in two steps because TypeScript can't infer one type argument while another
 * is written out. `kept` is fixed first, then a row may name its value type or leave it to be
 * inferred: `synced(4)` holds a `number`. A choice between words has to be named, since
 * `synced('alpha')` alone would accept any string.
 */
const row =
  (kept: Setting<unknown>['kept']) =>
  <Value>(fallback: Value): Setting<Value, true> => ({ fallback, kept, store: true });

/**
 * Rows made with this end up in `USER_PREFS`, so `followChanges` passes their changes on to the
 * server.
 */
const synced = row('synced');
/**
 * `deviceTimezone` depends on being kept this way. `followTimezone` compares it with the current
 * zone to see whether this device has moved, and a value from another device would look like a
 * journey.
 */
const device = row('device');
/**
 * These keys are in neither `USER_PREFS` nor `DEVICE_PREFS`, so code that needs to recognise them
 * has to check both.
 */
const local = row('local');
/**
 * One object shared by several rows, not a function like the others, so it must not be changed for
 * a single setting. A secret that needs another default or place spreads a row and adds the flag,
 * as `aiKnownKeys` does.
 */
const secret: Setting<string, true> = { fallback: '', kept: 'synced', store: true, secret: true };
/**
 * Also one shared object. `settings` and `StoredSettings` leave these keys out, so the table gives
 * their readers no value type. They are synced all the same: `followChanges` hears of them by key
 * and simply finds no store to refresh.
 */
const byKey: Setting<unknown, false> = { fallback: null, kept: 'synced', store: false };

type ListOrder = 'alpha' | 'recent' | 'most';

/**
 * Every setting of the app, with its default and where it is kept. Everything else about settings
 * follows from this table.
 */
export const settingTable = {
  // Appearance, navigation, formats and updates
  appearance: device<'system' | 'dark' | 'light'>('system'),
  accentColor: synced<string>('mint'),
  navStyle: device<'sidebar' | 'bottom' | 'both'>('both'),
  sidebarPersistent: device(false),
  disableAnimations: device(false),
  forceMobileLayout: local(false),
  startPage: synced<'/' | '/foods' | '/statistics' | '/wellness' | '/goals' | '/settings'>('/'),
  language: synced<string>('en'),
  bannerStyle: synced<'animated' | 'gradient' | 'off'>('animated'),
  bannerAnimation: synced<'shimmer' | 'drift' | 'pulse' | 'aurora'>('shimmer'),
  pageBanners: byKey,
  goalCelebrations: synced(true),
  dateFormat: synced<'US' | 'EU' | 'ISO' | 'natural'>('US'),
  timeFormat: synced<'12h' | '24h'>('12h'),
  /** The person's time zone, by which the server counts their days. */
  timezone: synced(''),
  /** The time zone in which this device was last. */
  deviceTimezone: device(''),
  updateCheckInterval: synced(4),
  /** What the app has stored by itself for a new person: see `guesses.ts`. */
  guessed: byKey,

  // Units
  energyUnit: synced<'kcal' | 'kJ'>('kcal'),
  weightUnit: synced<'kg' | 'lb' | 'st'>('lb'),
  heightUnit: synced<'cm' | 'ft'>('ft'),
  lengthUnit: synced<'cm' | 'in'>('in'),
  distUnit: synced<'km' | 'mi'>('mi'),
  tempUnit: synced<'C' | 'F'>('F'),
  waterUnit: synced<WaterUnit>('ml'),

  // Notifications and push services
  notifLocalEnabled: synced(true),
  notifPushService: synced<'none' | PushServiceId>('none'),
  notifWaterReminders: synced(false),
  notifWaterInterval: synced(120),
  notifMealReminders: synced(false),
  notifMealTimes: synced(['08:00', '12:00', '18:00']),
  notifGoalCelebrations: synced(false),
  notifStepGoal: synced(false),
  notifWeighIn: synced(false),
  notifWeighInTime: synced('07:00'),
  notifBedtime: synced(false),
  notifBedtimeTime: synced('22:30'),
  notifBedtimeWindDown: synced(false),
  notifBedtimeWindDownMin: synced(30),
  notifBedtimeSmart: synced(true),
  notifWeeklySummary: synced(false),
  notifWellnessAlerts: synced(false),
  notifWorkoutSummary: synced(false),
  notifSyncFailures: synced(false),
  weeklySummaryDay: synced(0),
  weeklySummaryTime: synced('09:00'),
  appriseUrl: synced(''),
  appriseTag: synced(''),
  gotifyUrl: synced(''),
  gotifyToken: secret,
  ntfyUrl: synced('https://ntfy.sh'),
  ntfyTopic: synced(''),
  ntfyToken: secret,

  // Foods and their sources
  foodCategories: synced<Category[]>([]),
  customUnits: synced<CustomUnit[]>([]),
  visibleNutriments: synced<string[] | null>(null),
  nutrimentsOrder: synced<string[]>([]),
  customNutriments: synced<NutrientDef[]>([]),
  showUnitMetadata: synced(false),
  warnUnitMismatch: synced(false),
  foodsShowCategories: synced(true),
  foodsShowLabels: synced(true),
  foodsShowNotes: synced(true),
  foodsShowThumbnails: synced(true),
  foodsShowYesterdayMeals: synced(true),
  foodsYesterdayCollapsed: synced(false),
  foodsSavedCollapsed: synced(false),
  foodsSort: synced<ListOrder>('alpha'),
  mealsSort: synced<ListOrder>('alpha'),
  recipesSort: synced<ListOrder>('alpha'),
  foodsDefaultSource: synced<'all' | 'local' | 'off' | 'usda' | 'mealie'>('local'),
  barcodeBeep: synced(false),
  barcodeFlashlight: device(false),
  offEnabled: synced(true),
  offSearchLanguage: synced('en'),
  offSearchCountry: synced('World'),
  offUploadCountry: synced('Auto'),
  offImportPortion: synced<'per100g' | 'perServing'>('per100g'),
  offUsername: synced(''),
  offPassword: secret,
  usdaEnabled: synced(false),
  usdaApiKey: secret,
  mealieEnabled: synced(false),
  mealieBaseUrl: synced(''),
  mealieApiToken: secret,
  panveloEnabled: synced(false),
  panveloBaseUrl: synced(''),
  panveloApiToken: secret,
  defaultShareVisibility: synced<'private' | 'group'>('private'),

  // Editors
  cropPhotos: synced(false),

  // Diary, water, activity and fasting
  mealNames: synced(USUAL_MEALS),
  diaryShowNutritionBar: synced(true),
  diaryShowBrands: synced(true),
  diaryShowTimestamps: synced(false),
  diaryShowThumbnails: synced(true),
  diaryShowAllNutrients: synced(false),
  diaryShowNutritionUnits: synced(true),
  diaryShowMacroSummary: synced(true),
  diaryShowPortionSize: synced(false),
  diaryShowNotes: synced(true),
  diaryShowCompletion: synced(false),
  diaryShowActivity: synced(false),
  diaryTotalsMode: synced<'consumed' | 'remaining'>('consumed'),
  macroLegendMode: synced<'percent' | 'grams'>('percent'),
  diaryPromptQuantity: synced(true),
  diaryDefaultField: synced<'servings' | 'portion'>('servings'),
  showQuickCalories: synced(true),
  quickCaloriesDisplay: synced<'summed' | 'separate'>('summed'),
  diaryRailShowSummary: local(true),
  diaryRailShowWater: local(true),
  diaryRailShowBodyStats: local(true),
  diaryRailShowActivity: local(true),
  diaryRailShowNotes: local(true),
  bodyStatsOrder: synced<string[]>([]),
  hiddenBodyStats: synced<string[]>([]),
  waterContainers: synced<WaterContainer[]>([
    { id: '1', name: 'Small Bottle', volumeMl: 250 },
    { id: '2', name: 'Standard Bottle', volumeMl: 500 },
    { id: '3', name: 'Large Bottle', volumeMl: 1000 },
    { id: '4', name: 'Gallon Jug', volumeMl: 3785 },
  ]),
  waterShowInDiary: synced(true),
  manualActivityPolicy: synced<ActivityPolicy>('wearable_wins'),
  activityAutoEstimate: synced(false),
  calorieAdjustFromActivity: synced(false),
  fastingEnabled: synced(false),
  fastingDefaultHours: synced(16),
  fastingNotifyOnGoal: synced(true),
  fastingCustomPresets: synced<{ name: string; hours: number }[]>([]),
  fastingScheduleEnabled: synced(false),
  fastingScheduleTime: synced('20:00'),
  fastingScheduleDays: synced([0, 1, 2, 3, 4, 5, 6]),
  fastingScheduleGoal: synced(16),
  fastingScheduleLastFired: synced<string | null>(null),

  // Goals and statistics
  goals: synced<Goals>({}),
  goalTemplates: synced<GoalTemplate[]>([]),
  calorieGoalMode: synced<'fixed' | 'dynamic' | 'adaptive'>('fixed'),
  calorieGoalFactor: synced(1),
  waterGoalMl: synced(2000),
  waterShowInStats: synced(true),
  statsChartType: synced<'bar' | 'line'>('bar'),
  statsYZero: synced(true),
  statsAvgLine: synced(true),
  statsGoalLine: synced(true),
  statsTrendLine: synced(true),
  statsIncludeToday: synced(false),
  statsShowEmptyDays: synced(true),
  statsMetricOrder: synced<string[]>([]),
  statsHiddenMetrics: synced<string[]>([]),

  // Wellness
  wellnessEnabled: synced(false),
  wellnessMetrics: synced<string[] | null>(null),
  workoutsEnabled: synced(false),
  mirrorWellnessWeight: synced(false),
  dravickOverlapFill: synced(true),
  wellnessSyncRange: synced(7),
  fitbitEnabled: synced(false),
  fitbitSyncMode: synced<string | number | null>(null),
  fitbitSyncInterval: synced<string | number | null>(null),
  fitbitSyncWindowStart: synced<string | number | null>(null),
  fitbitSyncWindowEnd: synced<string | number | null>(null),
  googleHealthEnabled: synced(false),
  googleHealthSyncMode: byKey,
  googleHealthSyncInterval: byKey,
  googleHealthSyncWindowStart: byKey,
  googleHealthSyncWindowEnd: byKey,
  healthConnectEnabled: synced(false),
  healthConnectSyncMode: synced<string | number | null>(null),
  healthConnectSyncInterval: synced<string | number | null>(null),
  healthConnectSyncWindowStart: synced<string | number | null>(null),
  healthConnectSyncWindowEnd: synced<string | number | null>(null),
  withingsEnabled: synced(false),
  withingsSyncRange: synced(7),
  withingsSyncMode: synced<string | number | null>(null),
  withingsSyncInterval: synced<string | number | null>(null),
  withingsSyncWindowStart: synced<string | number | null>(null),
  withingsSyncWindowEnd: synced<string | number | null>(null),
  garminEnabled: synced(false),
  garminSyncRange: synced(7),
  garminSyncMode: synced<string | number | null>(null),
  garminSyncInterval: synced<string | number | null>(null),
  garminSyncWindowStart: synced<string | number | null>(null),
  garminSyncWindowEnd: synced<string | number | null>(null),

  // Assistant
  aiEnabled: synced(false),
  aiProvider: synced('claude'),
  aiApiKey: secret,
  /** Keys that have worked, by provider. */
  aiKnownKeys: { ...local<Readonly<Record<string, string>>>({}), secret: true },
  aiModel: synced(''),
  aiBaseUrl: synced(''),
  aiAssistantName: synced('Kivo'),
  aiKeyVerified: synced(false),
  quickLogEnabled: synced(false),
  aiGoalInsights: synced(false),
  smartLogVoiceLang: synced('auto'),

  // Profile
  gender: byKey,
  dob: byKey,
  height_cm: byKey,
  weight_kg: byKey,
  target_weight: byKey,
  activity: byKey,
  tdee: byKey,
  localUserName: byKey,
  localUserNickname: byKey,
  localUserAvatar: byKey,
  biometricLoginEnabled: device(false),

  // Backups of a phone alone
  localBackupSchedule: local<'off' | 'daily' | 'weekly' | 'monthly'>('off'),
  localBackupTime: local('03:00'),
  localBackupRetention: local(7),
  localBackupLastRun: local<string | null>(null),
  localBackupLastError: local<string | null>(null),
};

/**
 * The table has no type annotation on purpose of this line: `typeof` then keeps every key and each
 * row's own value type. Annotated as a record of `Setting<unknown>`, it would lose both.
 */
type Table = typeof settingTable;
/**
 * Includes the settings without a store, such as `gender`. Keys that are stored without a row,
 * such as `setupComplete`, aren't part of it, nor of the sets below.
 */
export type SettingKey = keyof Table;
/** The values of the settings that have a store. */
export type StoredSettings = {
  /**
   * Renaming a key to `never` removes it from the type. `energyUnit` has `store: true` and becomes
   * `'kcal' | 'kJ'`, while `pageBanners` has `store: false` and disappears.
   */
  [Key in SettingKey as Table[Key]['store'] extends true ? Key : never]: Table[Key]['fallback'];
};

/**
 * Filters and maps in one go: `flatMap` unpacks `[key]` and drops `[]`. The result is a set of
 * plain strings, so it can be asked about any key, and one without a row is simply not in it.
 */
const keys = (test: (setting: Setting<unknown>) => boolean) =>
  new Set(Object.entries(settingTable).flatMap(([key, setting]) => (test(setting) ? [key] : [])));

/**
 * Decides in `followChanges` whether a change leaves the device. Changing `energyUnit` is reported
 * to the server, while for `navStyle` only the time of the change is noted.
 */
export const USER_PREFS = keys(({ kept }) => kept === 'synced');
/**
 * Shares no key with `USER_PREFS`, because a row has exactly one `kept`.
 */
export const DEVICE_PREFS = keys(({ kept }) => kept === 'device');
/**
 * Most rows leave `secret` out, so `!!` turns `undefined` into `false`. This set cuts across the
 * other two: `aiApiKey` is synced and `aiKnownKeys` is local, yet both are in it.
 */
export const SECRETS = keys(({ secret }) => !!secret);
