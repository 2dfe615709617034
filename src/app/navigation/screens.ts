import type { Component } from 'svelte';

export interface Screen {
  /** Lower case, because case and a last "/" don't count in an address. */
  path: string;
  /** What the next segment of the path means to the screen. */
  param?: 'id' | 'section';
  load: () => Promise<{ default: Component<never> }>;
  /** Can be opened without signing in. */
  open?: true;
  /** Fills the window, without navigation bars. */
  full?: true;
}

export interface FoundScreen {
  screen: Screen;
  params: { id?: string; section?: string };
}

function decoded(segment: string): string | undefined {
  try {
    return decodeURIComponent(segment);
  } catch {
    return undefined;
  }
}

/** Returns the screen for a path. An unknown path leads to the first screen. */
export function findScreen(screens: Screen[], path: string): FoundScreen {
  const segments = path.split('/').filter(Boolean);
  const join = (some: string[]) => `/${some.join('/').toLowerCase()}`;
  const whole = join(segments);
  const last = segments.pop() ?? '';
  const parent = join(segments);
  for (const screen of screens) {
    if (screen.path === whole) return { screen, params: {} };
    if (screen.param && screen.path === parent)
      return { screen, params: { [screen.param]: decoded(last) } };
  }
  return { screen: screens[0]!, params: {} };
}
