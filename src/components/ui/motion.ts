import { cubicOut } from 'svelte/easing';
import { prefersReducedMotion } from 'svelte/motion';
import * as svelte from 'svelte/transition';

type Transition<Parameters> = (node: Element, parameters: Parameters) => svelte.TransitionConfig;

/** The stylesheet can not switch off transitions of Svelte, so each asks here whether it may move. */
const still = () =>
  prefersReducedMotion.current || document.documentElement.classList.contains('no-animations');

/** The duration for a motion that is not a transition; 0 when the person wants none. */
export const motionTime = (duration: number) => (still() ? 0 : duration);

const calm =
  <Parameters>(transition: Transition<Parameters>): Transition<Parameters> =>
  (node, parameters) =>
    still() ? { duration: 0 } : transition(node, parameters);

export const fade = calm((node, duration: number) => svelte.fade(node, { duration }));

/** For so many milliseconds a tap may be the second half of the one before. */
export const SECOND_TAP = 350;

/** Fades out, but stays for as long as a second quick tap may come: it is meant for this, not for what lies below. */
export const vanish = (_: Element, duration: number): svelte.TransitionConfig => ({
  duration: SECOND_TAP,
  css: (left) => {
    const passed = (1 - left) * SECOND_TAP;
    return `opacity: ${still() ? 0 : Math.max(0, 1 - passed / duration)}`;
  },
});

/** Moves up from `y` pixels below. */
export const rise = calm((node, [y, duration]: [number, number]) =>
  svelte.fly(node, { y, duration, easing: cubicOut }),
);

/** Moves in from `x` pixels beside. */
export const glide = calm((node, [x, duration]: [number, number]) =>
  svelte.fly(node, { x, duration, opacity: 1, easing: cubicOut }),
);

export const grow = calm((node, duration: number) =>
  svelte.scale(node, { start: 0.88, duration, easing: cubicOut }),
);

/** Opens downwards and pushes down what follows. */
export const unfold = calm((node, duration: number) =>
  svelte.slide(node, { duration, easing: cubicOut }),
);
