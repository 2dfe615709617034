/** The width of a sidebar that stays open, in pixels. */
export const SIDEBAR_WIDTH = 280;

interface Facts {
  /** Whether the screen is shown without bars. */
  full: boolean;
  width: number;
  navStyle: 'sidebar' | 'bottom' | 'both';
  sidebarPersistent: boolean;
  forceMobileLayout: boolean;
}

export interface Layout {
  bottomNav: boolean;
  sidebar: 'none' | 'drawer' | 'pinned';
  /** Whether there is room for two columns. */
  wide: boolean;
}

export function layoutFor(facts: Facts): Layout {
  const { full, width, navStyle, sidebarPersistent, forceMobileLayout } = facts;
  const hasSidebar = !full && navStyle !== 'bottom';
  const pinned = hasSidebar && sidebarPersistent && width >= 768;
  return {
    bottomNav: !full && navStyle !== 'sidebar',
    sidebar: pinned ? 'pinned' : hasSidebar ? 'drawer' : 'none',
    wide: !forceMobileLayout && width - (pinned ? SIDEBAR_WIDTH : 0) >= 720,
  };
}
