import type { Component } from 'svelte';

interface Screen {
  /** Compared whole; "/:name" stands for one segment or none. */
  path: string;
  load: () => Promise<{ default: Component }>;
  /** Reached without signing in. */
  open?: true;
  /** Has the window to itself: no bars. */
  full?: true;
}

/** Every screen. The first is also what an unknown address shows. */
export const screens: Screen[] = [
  { path: '/', load: () => import('./components/diary/DiaryPage.svelte') },
];
