/**
 * The phone's database, for the floors above: the only SQL of the client. Each operation has the
 * connection for itself while it runs, and is kept whole or not at all.
 */
export { asServerTime, dbClockOffset, hearServerTime, serverNowIso } from './clock';
export type { Current } from './connection';
export { inBackground } from './in-use';
export { dbSetClockOffset, getMeta, setMeta } from './meta';
export { dbInstallId, dbOwnInstallIds } from './install';
export { dbFindLocalId } from './local-id';

export {
  dbBumpFoodUsage,
  dbCopyFood,
  dbCreateFood,
  dbDeleteFood,
  dbGetFood,
  dbGetFoods,
  dbUpdateFood,
} from './foods';
export {
  dbBumpMealUsage,
  dbCopyMeal,
  dbCreateMeal,
  dbDeleteMeal,
  dbGetMeal,
  dbGetMeals,
  dbUpdateMeal,
} from './meals';
export {
  dbBodyStatsHeard,
  dbGetAllDiary,
  dbGetDiaryDate,
  dbLastMeal,
  dbSaveDiaryDate,
  type LocalDay,
} from './diary';
export {
  dbDeleteCompletionOp,
  dbGetCompletionOps,
  dbSetDiaryCompletion,
  dbSetMealCompletion,
  type CompletionOp,
} from './completion';
export {
  dbActivityCalories,
  dbCreateActivity,
  dbDeleteActivity,
  dbGetActivity,
  dbGetActivityRange,
  dbUpdateActivity,
} from './activity';
export {
  dbDeleteFast,
  dbEndFast,
  dbGetActiveFast,
  dbGetFasts,
  dbStartFast,
  dbUpdateFast,
  type FastChanges,
} from './fasts';
export {
  dbGetLatestWellness,
  dbGetReadings,
  dbGetWellness,
  dbGetWellnessByDate,
  dbGetWellnessGrouped,
  dbSaveMeasured,
  dbUpsertWellness,
  type WellnessByDate,
  type WellnessValue,
} from './wellness';
export { dbGetWorkout, dbGetWorkouts, dbUpsertWorkoutLocal } from './workouts';
export {
  dbForgetSettings,
  dbGetPendingSettings,
  dbGetSettingUpdatedAt,
  dbMarkSettingsSynced,
  dbMirrorSetting,
  dbMirrorSettings,
  dbUpsertSetting,
  dbUpsertSettingFromServer,
  dbUpsertSettings,
} from './settings';

// What waits for the server, and what it answers.
export {
  dbGetPendingChanges,
  dbGetPendingIds,
  dbMarkSynced,
  dbMarkTombstonesSynced,
  type PendingIds,
  type PendingRows,
  type PushedTable,
  type SentRow,
} from './pending';
export { dbLinkDiaryItems, type PushedRow } from './links';
export { dbMovePicture, dbShownPictures, dbUnsentPictures, dbUnsentUploads } from './pictures';

// What the server has changed. Give some hundred rows at a time, and the screens a pause between.
export { dbUpsertFromServer, type Applied, type PulledTable } from './pulled';
export { dbApplyServerTombstones, dbUpsertDiaryFromServer, type Tombstone } from './pulled-days';
export {
  dbApplyServerDeletions,
  dbUpsertWellnessFromServer,
  dbUpsertWorkoutFromServer,
  type ServerDeletions,
} from './pulled-readings';

// What a backup brings back.
export {
  dbAsServerKnows,
  dbRestoreReadings,
  dbRestoreRows,
  dbRestoreWorkouts,
  dbWantedRows,
  type Exported,
  type Here,
} from './restored';
export { dbAddToDays, dbMissingOfDays, type DayAddition } from './restored-days';

// Whose data this is.
export { dbCountByKind, type Counts, type Kind } from './counts';
export {
  dbClearUserData,
  dbCountUnsynced,
  dbKeepForNewServer,
  dbWaitAnew,
  dbWipeLocalData,
} from './ownership';
