export {
  DEVICE_PREFS,
  SECRETS,
  settingTable,
  USER_PREFS,
  type SettingKey,
  type StoredSettings,
} from './table';
export {
  _applySetting,
  _resetSetting,
  isRecentlyChanged,
  onSyncedChange,
  onUnstoredChange,
  reloadSettingStores,
  rememberLanguage,
  settings,
  type SettingStore,
} from './stores';
export {
  clearSettings,
  getAllSettings,
  getSetting,
  removeSetting,
  setSetting,
  settingPrefix,
  settingScope,
} from './storage';
export {
  bringSettingsToPhone,
  copySettingsOfPhone,
  forgetSettingsOfPhone,
  migrateSettingsPrefix,
  moveSettingScope,
} from './scopes';
export {
  aiEffectivelyEnabled,
  anyWellnessSourceEnabled,
  burnIsMeasured,
  envLocks,
  fitbitFamilyEnabled,
  pageBanners,
  type EnvLocks,
} from './derived';
export { applyAccentColor, applyAppearance, followColourScheme } from './theme';
export { confirmSettings, guessSettings, isChosen, isSet } from './guesses';
export { joinedList, joinedSetting, restorableSettings } from './restorable';
export { openBrowserDatabase } from './browser-database';
export { startSettings } from './start';
export { followTimezone, updateOldSettings } from './upkeep';
