/*
 * Lists the steps of the start as data; `runSteps` goes through them from top to bottom and skips
 * those whose `in` lacks the current way of running. A step without `wait` goes on beside the
 * later ones, so whatever needs its result must wait for it separately: `session` only starts the
 * question, and `session is known` waits up to ten seconds for the answer that newcomers and the
 * first day need. Settings, language and first photos are waited for before the screen is drawn. A
 * new step belongs after all that it reads and, if it can wait, after the first screen.
 */
import {
  APP_VERSION,
  installLogCapture,
  installRequestIdFetch,
  installViewportLogger,
  setDiagnosticsVersion,
} from '@/app/diagnostics';
import { authLoaded } from '@/app/session';
import { bootMirrorAuth, loadAuthToken, loadImageMap, ways, type Way } from '@/app/runtime';
import { followColourScheme, openBrowserDatabase, startSettings } from '@/app/settings';
import { speakBusyButtons } from '@/components/ui/busy-buttons';
import { keepFocus } from '@/components/ui/focus';
import {
  finishLeaving,
  followEnvLocks,
  followOtherTabs,
  followServerSettings,
  followSessionEnd,
  followSettings,
  handleOidcReturn,
  restoreSession,
} from '@/data/account';
import { fetchBackend } from '@/data/api';
import { followPhoneNetwork, wireOffline } from '@/data/offline';
import { migrateUnscopedDrafts } from '@/data/device/drafts';
import { installDay } from '@/day';
import { initFoldPosture } from '@/platform/fold';
import { when } from '@/platform/when';
import { followHealth, keepInStep, startNetworkMonitor } from '@/data/sync';
import { askFirstQuestions, openFirstDay, showFirstPhotos } from './first-day';
import { chooseFirstPlace, fetchNextScreens, fetchScreen, welcomeNewcomers } from './first-place';
import { followAccount } from './account';
import { guardDoubleTaps } from './double-taps';
import { followBackups } from './backups';
import { followCatalogue } from './catalogue';
import { followFasts } from './fasts';
import { followBackButton, followLinks } from './phone';
import { followLanguage } from './language';
import { followNews } from './news';
import { followToday } from './today';
import { followTranslation } from './translation';
import { followWatches } from './watches';
import { showApp } from './screen';
import type { Step } from './steps';

/**
 * The ways in which the app runs on a phone, whether or not it has a server. A new phone gets
 * these steps and those without `in`, but none of those listed for `phone with server` or `phone
 * alone` by name, so the wizard isn't opened for it here. The order among these steps counts too:
 * the token is loaded and waited for before the steps that deal with a server or with leaving one,
 * and long before it is handed on for the background.
 */
const PHONE: Way[] = ['phone with server', 'phone alone', 'new phone'];
/**
 * A copy, so that a change to this list can't reach the imported one. The code of the backend and
 * the first day are tied to it: in a way of running that `ways` doesn't contain, neither is
 * fetched, and the first screen is drawn without waiting for a day.
 */
const IN_USE: Way[] = [...ways];

/**
 * Runs right after the log capture and before the first requests, so that the diagnostics know the
 * version from early on. It is plain assignment without any waiting, so it is complete before the
 * next step starts.
 */
function showVersion() {
  setDiagnosticsVersion(APP_VERSION);
  // On the window, the version can also be read by code that doesn't import the constant.
  window.__ZV_VERSION__ = APP_VERSION;
}

/** All that happens from the page's first script to a running app, in order. */
export const steps: Step[] = [
  { name: 'log', run: installLogCapture },
  { name: 'version', run: showVersion },
  { name: 'request ids', run: installRequestIdFetch },
  { name: 'viewport log', run: installViewportLogger },
  { name: 'questions of the first screen', in: ['web'], run: askFirstQuestions },
  { name: 'what waits in this browser', in: ['web'], run: wireOffline },
  { name: 'code of the first screen', run: () => fetchScreen() },
  { name: 'code of the backend', in: IN_USE, run: fetchBackend },
  { name: 'settings', wait: true, run: startSettings },
  { name: 'first place', run: chooseFirstPlace },
  { name: 'drafts of earlier versions', run: migrateUnscopedDrafts },
  { name: 'double taps', run: guardDoubleTaps },
  { name: 'place of the keyboard', run: keepFocus },
  { name: 'buttons that are busy', run: speakBusyButtons },
  { name: 'translation by the browser', in: ['web'], run: followTranslation },
  { name: 'day', run: installDay },
  { name: 'settings to the server', run: followSettings },
  { name: 'network of this phone', in: PHONE, run: followPhoneNetwork },
  { name: 'session token', in: PHONE, wait: true, run: loadAuthToken },
  { name: 'end of the time with a server', in: ['phone alone'], wait: true, run: finishLeaving },
  { name: 'network', in: ['phone with server'], run: startNetworkMonitor },
  { name: 'account of this phone', in: ['phone with server'], run: followAccount },
  // The server is asked while other steps run.
  { name: 'session', run: restoreSession },
  { name: 'language', wait: true, run: followLanguage },
  { name: 'colour scheme', run: followColourScheme },
  { name: 'pictures on this phone', in: PHONE, wait: true, run: loadImageMap },
  { name: 'photos that wait in this browser', in: ['web'], wait: true, run: showFirstPhotos },
  { name: 'session is known', wait: true, run: () => when(authLoaded, Boolean, 10_000) },
  { name: 'newcomers', in: ['web', 'phone alone'], run: welcomeNewcomers },
  { name: 'first day', in: IN_USE, wait: true, run: openFirstDay },
  { name: 'first screen', vital: true, wait: true, run: showApp },

  { name: 'fold', run: initFoldPosture },
  { name: 'back button', in: PHONE, run: followBackButton },
  { name: 'links into the app', in: PHONE, run: followLinks },
  { name: 'in step with the server', in: ['phone with server'], run: keepInStep },
  { name: 'health data of this phone', in: ['phone alone'], run: followHealth },
  { name: 'address and token for the background', in: PHONE, run: bootMirrorAuth },
  { name: 'return from a provider', wait: true, run: handleOidcReturn },
  { name: 'other tabs', in: ['web'], run: followOtherTabs },
  { name: 'end of the session', in: ['web'], run: followSessionEnd },
  { name: 'settings from the server', in: ['web'], run: followServerSettings },
  { name: 'locks of the server', in: ['web', 'phone with server'], run: followEnvLocks },
  { name: 'foods for a time offline', in: ['web'], run: followCatalogue },
  { name: 'new day at midnight', run: followToday },
  { name: 'fasts', run: followFasts },
  { name: 'watches', in: ['web', 'phone with server'], run: followWatches },
  { name: 'code of the next screens', run: fetchNextScreens },
  { name: 'backups of this phone', in: ['phone alone'], run: followBackups },
  { name: 'newer versions and notifications', run: followNews },
  // The first screen doesn't need it. If it can't be opened, an error page replaces the screen.
  { name: 'browser database', vital: true, run: openBrowserDatabase },
];
