export { serverKeepsNotes } from '@/app/server/identity';
export { checkOnline } from './reachable';
export { flushCompletionOps, pushBeforeSignOut, schedulePush, stopSync } from './push';
export { fullSync, startNetworkMonitor, type SyncRun } from './run';
export { syncState, type ConnectionIssue, type SyncState } from './state';
