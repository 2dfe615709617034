import { cubicOut } from 'svelte/easing';
import { prefersReducedMotion } from 'svelte/motion';
import * as svelte from 'svelte/transition';

type Transition<Parameters> = (node: Element, parameters: Parameters) => svelte.TransitionConfig;

/**
 * Whether the person wants no animations. The stylesheet can't switch off Svelte's transitions, so
 * each of them asks here.
 */
const still = () =>
  prefersReducedMotion.current || document.documentElement.classList.contains('no-animations');

/** Returns the duration of an animation that isn't a transition. It is 0 if the person wants none. */
export const motionTime = (duration: number) => (still() ? 0 : duration);

const calm =
  <Parameters>(transition: Transition<Parameters>): Transition<Parameters> =>
  (node, parameters) =>
    still() ? { duration: 0 } : transition(node, parameters);

export const fade = calm((node, duration: number) => svelte.fade(node, { duration }));

/** In milliseconds. After a tap, another one within this time may belong to a double tap. */
export const SECOND_TAP = 350;

/**
 * Fades an element out, but keeps it until no second tap can follow, which would otherwise reach
 * what is below.
 */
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

/** Moves in from `x` pixels to the side. */
export const glide = calm((node, [x, duration]: [number, number]) =>
  svelte.fly(node, { x, duration, opacity: 1, easing: cubicOut }),
);

export const grow = calm((node, duration: number) =>
  svelte.scale(node, { start: 0.88, duration, easing: cubicOut }),
);

/** Opens downwards and pushes the following elements down. */
export const unfold = calm((node, duration: number) =>
  svelte.slide(node, { duration, easing: cubicOut }),
);
