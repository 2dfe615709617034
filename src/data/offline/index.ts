export { createOfflineApi } from './api';
export { crossOut, writeDown } from './day-entries';
export { DayUnread, copiedDay } from './days';
export { flushOutbox, whileNothingIsSent } from './flush';
export { clearOffline, followPhoneNetwork, wireOffline } from './follow';
export { mapTempId, pendingCount } from './outbox';
export { forgetQueuedSettings, queuedSettings, saveSettings, writeDownSettings } from './settings';
export { offlineState, type OfflineState } from './state';
export { warmOfflineCatalog } from './warm';
