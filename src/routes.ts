/*
 * Maps paths to screens and to the functions that load them. The diary is imported directly, while
 * the other pages are fetched when their `load` is called, which keeps them out of the first
 * script.
 */
import type { Screen } from './app/navigation';
import DiaryPage from './components/diary/DiaryPage.svelte';

/** Every screen. The first is also what an unknown path shows. */
export const screens: Screen[] = [
  {
    path: '/',
    // Nearly every start shows it: it comes with the first script.
    load: async () => ({ default: DiaryPage }),
  },
  {
    path: '/foods',
    // The import resolves to a module whose `default` is the page, the same shape that the first
    // entry builds by hand. The path is written out so that the bundler can find the file and
    // split it off.
    load: () => import('./components/foods/FoodsPage.svelte'),
  },
  {
    path: '/foods/edit',
    param: 'id',
    full: true,
    load: () => import('./components/editors/FoodEditorPage.svelte'),
  },
  {
    path: '/meal-editor',
    param: 'id',
    full: true,
    load: () => import('./components/editors/MealEditorPage.svelte'),
  },
  {
    path: '/statistics',
    load: () => import('./components/progress/StatisticsPage.svelte'),
  },
  {
    path: '/wellness',
    load: () => import('./components/wellness/WellnessPage.svelte'),
  },
  {
    path: '/goals',
    load: () => import('./components/progress/GoalsPage.svelte'),
  },
  {
    path: '/settings',
    param: 'section',
    load: () => import('./components/settings/SettingsPage.svelte'),
  },
  {
    path: '/wizard',
    full: true,
    load: () => import('./components/account/WizardPage.svelte'),
  },
  {
    path: '/profile',
    full: true,
    load: () => import('./components/account/ProfilePage.svelte'),
  },
  {
    path: '/forgot-password',
    open: true,
    full: true,
    // This entry and the two after it are the ones that set `open`. Elsewhere it is left out and
    // so is undefined.
    load: () => import('./components/account/ForgotPasswordPage.svelte'),
  },
  {
    path: '/reset-password',
    open: true,
    full: true,
    load: () => import('./components/account/ResetPasswordPage.svelte'),
  },
  {
    path: '/accept-invite',
    open: true,
    full: true,
    load: () => import('./components/account/AcceptInvitePage.svelte'),
  },
];
