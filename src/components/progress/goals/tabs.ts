/*
 * Lists the three tabs of the goals page in order, each with its label key and icon.
 */
import type { TextKey } from '@/i18n';
import type { GoalsTab } from './screen.svelte';

export const GOALS_TABS: readonly { id: GoalsTab; label: TextKey; icon: string }[] = [
  { id: 'yours', label: 'goals_page.tabs.yours', icon: 'flag' },
  { id: 'all', label: 'goals_page.tabs.all', icon: 'list' },
  { id: 'templates', label: 'diary.activity.suggest.templates', icon: 'bookmark' },
];
