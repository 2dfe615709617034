export { serverKeepsNotes } from './keeps-notes';
export { flushCompletionOps, schedulePush } from './push';
export { fullSync, startNetworkMonitor, type SyncRun } from './run';
export { syncState, type ConnectionIssue, type SyncState } from './state';
