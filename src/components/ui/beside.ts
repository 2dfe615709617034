import { get } from 'svelte/store';
import type { Attachment } from 'svelte/attachments';
import { placeAroundFold } from '@/domain/fold';
import { fold } from '@/platform/fold';
import { placePanel, type Panel } from './panel-place';

/**
 * Places what lies beside a field or a button, and again when it may have moved. The room is the
 * window without the phone's keyboard.
 */
function follow(place: (room: Panel['window']) => void): () => void {
  const view = visualViewport;
  const replace = () =>
    place({
      width: document.documentElement.clientWidth,
      height: view ? view.offsetTop + view.height : innerHeight,
    });
  replace();
  addEventListener('resize', replace);
  addEventListener('scroll', replace, true);
  view?.addEventListener('resize', replace);
  return () => {
    removeEventListener('resize', replace);
    removeEventListener('scroll', replace, true);
    view?.removeEventListener('resize', replace);
  };
}

/**
 * Attach this to a list of choices that was moved into the body. It is as wide as its field, lies
 * below or above it, and stays clear of a hinge. A long list scrolls.
 */
export const listBeside =
  (field: () => HTMLElement): Attachment<HTMLElement> =>
  (list) =>
    follow((room) => {
      const box = field().getBoundingClientRect();
      const { top, maxHeight, above } = placeAroundFold({
        anchorTop: box.top,
        anchorBottom: box.bottom,
        viewportHeight: room.height,
        fold: get(fold),
      });
      const width = Math.min(Math.max(box.width, 220), room.width - 16);
      Object.assign(list.style, {
        left: `${Math.max(8, Math.min(box.left, room.width - 8 - width))}px`,
        width: `${width}px`,
        maxHeight: `${maxHeight}px`,
        // If a short list is above the field, it has to end there.
        top: above ? '' : `${top}px`,
        bottom: above ? `${innerHeight - top - maxHeight}px` : '',
      });
    });

/** The same for a panel, which keeps its own size. */
export const panelBeside =
  (button: HTMLElement, look: Pick<Panel, 'gap' | 'edge'>): Attachment<HTMLElement> =>
  (panel) => {
    const { offsetWidth: width, offsetHeight: height } = panel;
    return follow((window) => {
      const box = button.getBoundingClientRect();
      const place = placePanel({ button: box, window, width, height, ...look, fold: get(fold) });
      Object.assign(panel.style, {
        top: `${place.top}px`,
        left: `${place.left}px`,
        maxHeight: `${place.height}px`,
      });
    });
  };
