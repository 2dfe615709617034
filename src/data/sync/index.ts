/*
 * Forms the entrance to the sync for the rest of the app, and loads the code behind it when a
 * function is first called. The functions pass their arguments on and return promises, even where
 * the code behind them answers at once; `schedulePush` alone returns nothing. What is imported at
 * the top for types disappears when compiled, so it loads no module. The sync state is the
 * exception: it is exported directly and is there from the start.
 */
import { getWay } from '@/app/runtime';
import type * as Follow from './follow';
import type * as Health from './health';
import type * as Marks from './marks';
import type * as Reachable from './reachable';
import type * as Run from './run';
import type * as Upload from './upload-picture';

export type { RefusedTables, OnPushProgress } from './push';
export type { SyncRun } from './run';
export { syncState, type ConnectionIssue, type SyncState } from './state';

// Only a phone has a database to sync, so a browser never loads this code.
export const fullSync: typeof Run.fullSync = async (...options) =>
  (await import('./run')).fullSync(...options);
export const syncNow = async () => (await import('./run')).syncNow();
export const hasPulled = async () => (await import('./run')).hasPulled();
/**
 * Resolves without loading anything if the app doesn't run as a phone with a server, so callers
 * needn't check that first.
 */
export const firstPull = async () => {
  if (getWay() === 'phone with server') await (await import('./run')).firstPull();
};
export const heardQuery = async () => (await import('./heard')).heardQuery();
export const hasServerLostData = async () => (await import('./heard')).hasServerLostData();
export const isPushRefused = async () => (await import('./push-refused')).isPushRefused();
export const checkOnline: typeof Reachable.checkOnline = async (...options) =>
  (await import('./reachable')).checkOnline(...options);
export const flushCompletionOps: typeof Marks.flushCompletionOps = async () =>
  (await import('./marks')).flushCompletionOps();
/**
 * Returns the address that a picture of this phone has on the server, and uploads the picture if
 * necessary.
 */
export const sendPicture = async (address: string): ReturnType<typeof Upload.sendPicture> => {
  // Both modules load side by side. The upload needs a task, which gives it the signal to stop and
  // a way to tell whether its session is still current.
  const [{ sendPicture }, { inTask }] = await Promise.all([
    import('./upload-picture'),
    import('./task'),
  ]);
  return inTask((task) => sendPicture(task, address));
};
export const picturesSent = async () => (await import('./late-pictures')).picturesSent();
/** Returns the pictures that weren't sent, by address, each with the server's reason if it gave one. */
export const picturesLeftOut = async () => (await import('./late-pictures')).picturesLeftOut();

/**
 * A module is loaded once, and later imports get the same instance. So its own variables, such as
 * the time of the last reading, are shared by all callers.
 */
const health = () => import('./health');
export const syncHealthConnect: typeof Health.syncHealthConnect = async (date) =>
  (await health()).syncHealthConnect(date);
export const fetchPastHealth = async () => (await health()).fetchPastHealth();
export const followHealth = async () => (await health()).followHealth();

const follow = () => import('./follow');
/**
 * Returns before the module is there, and the pause begins once it has loaded. Without a number,
 * `undefined` is passed on and the default of 3 seconds applies.
 */
export const schedulePush: typeof Follow.schedulePush = (pause) =>
  void follow().then((own) => own.schedulePush(pause));
/**
 * Arguments that are left out stay left out, so the defaults stand in one place: 4 seconds, and
 * pictures included.
 */
export const pushBeforeSignOut: typeof Follow.pushBeforeSignOut = async (...options) =>
  (await follow()).pushBeforeSignOut(...options);
export const pushAll: typeof Follow.pushAll = async (...told) => (await follow()).pushAll(...told);
/**
 * Goes through the same module instance as `schedulePush`, which is how it can clear the timer
 * that was set there.
 */
export const stopSync: typeof Follow.stopSync = async () => (await follow()).stopSync();
/**
 * The listeners are in place when this promise resolves, not when the call returns.
 */
export const startNetworkMonitor = async () => (await follow()).startNetworkMonitor();
export const keepInStep = async () => (await follow()).keepInStep();
