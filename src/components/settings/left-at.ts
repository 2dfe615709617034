import type { Attachment } from 'svelte/attachments';
import { on } from 'svelte/events';
import { findScrollContainer, restoreScroll } from '@/components/ui/scroll';

/**
 * How far the list and the rail were scrolled. This is remembered while sections are opened, and
 * forgotten when the person leaves the settings.
 */
const leftAt = { list: 0, rail: 0 };
let screen: Element | null = null;

function screenOf(element: HTMLElement): Element {
  const now = findScrollContainer(element.parentElement)!;
  if (now !== screen) leftAt.list = leftAt.rail = 0;
  return (screen = now);
}

const follow = (scroller: Element, name: keyof typeof leftAt) =>
  on(scroller, 'scroll', () => (leftAt[name] = scroller.scrollTop), { passive: true });

export const keepListScrolled: Attachment<HTMLElement> = (list) => {
  const scroller = screenOf(list);
  const stopReturn = restoreScroll(list.parentElement, leftAt.list);
  const stop = follow(scroller, 'list');
  return () => {
    stopReturn();
    stop();
  };
};

export const keepRailScrolled: Attachment<HTMLElement> = (rail) => {
  screenOf(rail);
  rail.scrollTop = leftAt.rail;
  return follow(rail, 'rail');
};
