import type { Attachment } from 'svelte/attachments';
import { findScrollContainer } from '@/components/ui/scroll';

/**
 * On the last element of a list: asks for more as it comes near, and after that only when the person
 * scrolls on, so that a source with nothing to add isn't asked without end.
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
