export { settings, type SettingStore } from './stores';
export { getSetting, setSetting, settingPrefix } from './storage';
export { catalogue, DEVICE_PREFS, SECRETS, USER_PREFS, type SettingKey } from './catalogue';
