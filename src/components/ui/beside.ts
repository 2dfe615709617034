import { get } from 'svelte/store';
import type { Attachment } from 'svelte/attachments';
import { placeAroundFold } from '@/domain/fold';
import { fold } from '@/platform/fold';

/**
 * Places a list below its field, or above it, after the list was moved into the body. It stays
 * clear of the phone's keyboard and of a hinge.
 */
export const beside =
  (field: () => HTMLElement): Attachment<HTMLElement> =>
  (list) => {
    const view = visualViewport;
    function place() {
      const box = field().getBoundingClientRect();
      const { top, maxHeight, above } = placeAroundFold({
        anchorTop: box.top,
        anchorBottom: box.bottom,
        viewportHeight: view ? view.offsetTop + view.height : innerHeight,
        fold: get(fold),
      });
      const room = document.documentElement.clientWidth;
      const width = Math.min(Math.max(box.width, 220), room - 16);
      Object.assign(list.style, {
        left: `${Math.max(8, Math.min(box.left, room - 8 - width))}px`,
        width: `${width}px`,
        maxHeight: `${maxHeight}px`,
        // If a short list is above the field, it has to end there.
        top: above ? '' : `${top}px`,
        bottom: above ? `${innerHeight - top - maxHeight}px` : '',
      });
    }
    place();
    addEventListener('resize', place);
    addEventListener('scroll', place, true);
    view?.addEventListener('resize', place);
    return () => {
      removeEventListener('resize', place);
      removeEventListener('scroll', place, true);
      view?.removeEventListener('resize', place);
    };
  };
