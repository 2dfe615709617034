export { followLinks } from './follow';
export { lastSync, type LastSync } from './last-sync';
export {
  configure,
  connect,
  disconnect,
  isConnected,
  links,
  readStatus,
  type Link,
  type Links,
} from './links';
export { takeReturn } from './return';
export { PROVIDERS, type Provider } from './providers';
export { fetchWorkouts, syncDays, syncOnOpening, syncPhone, syncToday } from './sync';
