/**
 * The phone's database, with all SQL of the app. One operation runs at a time, and each writes
 * everything or nothing.
 */
export { asServerTime, dbClockOffset } from './clock';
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
  dbGetFinalReadings,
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
  dbDateSettings,
  dbMarkSettingsSynced,
  dbMirrorSetting,
  dbMirrorSettings,
  dbUpsertSetting,
  dbUpsertSettingFromServer,
  dbUpsertSettings,
} from './settings';

// Changes that wait for the server, and its answers to them.
export {
  dbGetPendingChanges,
  dbGetPendingIds,
  dbHasUnsentReadings,
  dbMarkSynced,
  dbMarkTombstonesSynced,
  type PendingIds,
  type PendingRows,
  type PushedTable,
  type SentRow,
} from './pending';
export { dbLinkDiaryItems, type PushedRow } from './links';
export {
  dbLatePictures,
  dbMovePicture,
  dbPictureCame,
  dbPostponePictures,
  dbShownPictures,
  dbUnsentUploads,
} from './pictures';

// Changes from the server. Pass some hundred rows at a time, with pauses in which the screens can react.
export { dbUpsertFromServer, type Applied, type PulledTable } from './pulled';
export { dbApplyServerTombstones, dbUpsertDiaryFromServer, type Tombstone } from './pulled-days';
export {
  dbApplyServerDeletions,
  dbUpsertWellnessFromServer,
  dbUpsertWorkoutFromServer,
  type ServerDeletions,
} from './pulled-readings';

// Restores backups.
export {
  dbAsServerKnows,
  dbRestoreReadings,
  dbRestoreRows,
  dbRestoreWorkouts,
  dbWantedRows,
  type Exported,
  type RowIds,
} from './restored';
export { dbAddToDays, dbMissingOfDays, type DayAddition } from './restored-days';

// Counts the data, and says to whom it belongs.
export { dbCountByKind, type DataCounts, type DataKind } from './counts';
export {
  dbClearUserData,
  dbCountUnsynced,
  dbKeepForNewServer,
  dbWaitAnew,
  dbWipeLocalData,
} from './ownership';
