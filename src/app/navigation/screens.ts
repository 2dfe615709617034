import type { Component } from 'svelte';

export interface Screen {
  /** In small letters. Case and a last "/" don't count in an address. */
  path: string;
  /** What one more segment of the path says to the screen. */
  param?: 'id' | 'section';
  load: () => Promise<{ default: Component<never> }>;
  /** Reached without signing in. */
  open?: true;
  /** Has the window to itself: no bars. */
  full?: true;
}

export interface Place {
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

/** The screen that a path shows; an unknown path shows the first. */
export function findPlace(screens: Screen[], path: string): Place {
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
