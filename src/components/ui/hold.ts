import type { Attachment } from 'svelte/attachments';

const HELD_FOR = 500;

/** A touch held in place, or a right click. Neither ends as a tap. */
export const onHold =
  (open: () => void): Attachment<HTMLElement> =>
  (element) => {
    let timer: ReturnType<typeof setTimeout>;
    let held = false;
    const stop = () => clearTimeout(timer);
    const hold = () => {
      stop();
      held = true;
      open();
    };
    const listeners: Partial<Record<keyof HTMLElementEventMap, (event: Event) => void>> = {
      touchstart: () => {
        stop();
        held = false;
        timer = setTimeout(hold, HELD_FOR);
      },
      touchmove: stop,
      touchcancel: stop,
      touchend: (event) => {
        stop();
        if (held) event.preventDefault();
      },
      contextmenu: (event) => {
        event.preventDefault();
        hold();
      },
    };
    for (const [name, run] of Object.entries(listeners))
      element.addEventListener(name, run, { passive: /start|move/.test(name) });
    return () => {
      stop();
      for (const [name, run] of Object.entries(listeners)) element.removeEventListener(name, run);
    };
  };
