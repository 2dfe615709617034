import type { Tab } from './screen.svelte';

export const TABS: readonly { id: Tab; label: string; icon: string }[] = [
  { id: 'yours', label: 'Your Goals', icon: 'flag' },
  { id: 'all', label: 'All Fields', icon: 'list' },
  { id: 'templates', label: 'Templates', icon: 'bookmark' },
];
