import type { Attachment } from 'svelte/attachments';
import { findScrollContainer } from './scroll';

/**
 * Calls `more` when the person comes near the end of a list, and after that only when they scroll
 * on. Otherwise a source that has nothing to add would be asked again and again. It is attached to
 * the last element.
 */
export const nearEnd =
  (more: () => void): Attachment =>
  (element) => {
    const scroller = findScrollContainer(element);
    let isNear = false;
    const observer = new IntersectionObserver(
      (entries) => {
        isNear = entries.at(-1)!.isIntersecting;
        if (isNear) more();
      },
      { root: scroller, rootMargin: '240px' },
    );
    const onScroll = () => isNear && more();
    observer.observe(element);
    scroller?.addEventListener('scroll', onScroll, { passive: true });
    return () => {
      observer.disconnect();
      scroller?.removeEventListener('scroll', onScroll);
    };
  };
