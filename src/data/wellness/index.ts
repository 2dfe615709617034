export { followLinks } from './follow';
export { lastSync, type LastSync } from './last-sync';
export {
  configureWatch,
  connectWatch,
  disconnectWatch,
  isConnected,
  links,
  readStatus,
  type Link,
  type Links,
} from './links';
export { takeReturn } from './return';
export { WATCH_PROVIDERS, type WatchProvider } from './watch-providers';
export { fetchWorkouts, syncDays, syncOnOpening, syncPhone, type SyncResult } from './sync';
