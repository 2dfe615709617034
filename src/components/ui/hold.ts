import type { Attachment } from 'svelte/attachments';

const HELD_FOR = 500;

/**
 * Calls `open` for a long press or a right click, which doesn't count as a tap then. If the finger
 * moves by more than `slack` pixels, it scrolls instead.
 */
export const onHold =
  (open: () => void, slack = 0): Attachment<HTMLElement> =>
  (element) => {
    let timer: ReturnType<typeof setTimeout>;
    let start: Touch | undefined;
    let held = false;
    const stop = () => clearTimeout(timer);
    const hold = () => {
      stop();
      held = !!start;
      open();
    };
    const listeners: Partial<Record<keyof HTMLElementEventMap, (event: Event) => void>> = {
      touchstart: (event) => {
        stop();
        held = false;
        start = (event as TouchEvent).touches[0];
        timer = setTimeout(hold, HELD_FOR);
      },
      touchmove: (event) => {
        const touch = (event as TouchEvent).touches[0];
        if (!touch || !start) return;
        const { clientX, clientY } = start;
        const moved = Math.max(
          Math.abs(touch.clientX - clientX),
          Math.abs(touch.clientY - clientY),
        );
        if (moved > slack) stop();
      },
      touchcancel: () => {
        stop();
        start = undefined;
      },
      touchend: (event) => {
        stop();
        if (held) event.preventDefault();
        start = undefined;
      },
      // Phones also send this event during a long press.
      contextmenu: (event) => {
        event.preventDefault();
        if (!start || !held) hold();
      },
    };
    for (const [name, run] of Object.entries(listeners))
      element.addEventListener(name, run, { passive: /start|move/.test(name) });
    return () => {
      stop();
      for (const [name, run] of Object.entries(listeners)) element.removeEventListener(name, run);
    };
  };
