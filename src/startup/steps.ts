import { isNative, getNativeMode } from '@/app/runtime';

export type Mode = 'web' | 'phone with server' | 'phone alone' | 'phone, not set up';

export const mode = (): Mode =>
  !isNative
    ? 'web'
    : getNativeMode() === 'server'
      ? 'phone with server'
      : getNativeMode() === 'local'
        ? 'phone alone'
        : 'phone, not set up';

export interface Step {
  name: string;
  /** Where it runs; everywhere when left out. */
  in?: Mode[];
  run: () => unknown;
}

/** Runs the steps in order. One that fails is logged and never stops the next. */
export async function runSteps(steps: Step[]): Promise<void> {
  const here = mode();
  for (const step of steps) {
    if (step.in && !step.in.includes(here)) continue;
    try {
      await step.run();
    } catch (error) {
      console.warn(`[app] ${step.name} failed:`, (error as Error).message);
    }
  }
}
