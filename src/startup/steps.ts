import { getNativeMode, isNative } from '@/app/runtime';

/** The ways the same page runs. */
export type Mode = 'web' | 'phone with server' | 'phone alone' | 'phone, not set up';

export function mode(): Mode {
  if (!isNative) return 'web';
  const chosen = getNativeMode();
  if (!chosen) return 'phone, not set up';
  return chosen === 'server' ? 'phone with server' : 'phone alone';
}

export interface Step {
  name: string;
  /** Where it runs; everywhere when left out. */
  in?: Mode[];
  /** What follows needs its result. */
  wait?: true;
  /** Without it there is no app: its failure ends the start. */
  vital?: true;
  run: () => unknown;
}

async function attempt({ name, vital, run }: Step): Promise<void> {
  try {
    await run();
  } catch (error) {
    if (vital) throw error;
    console.warn(`[app] ${name} failed:`, (error as Error).message);
  }
}

/** Starts the steps in order. One that fails never stops the next, unless it is vital. */
export async function runSteps(steps: Step[]): Promise<void> {
  const here = mode();
  for (const step of steps) {
    if (step.in && !step.in.includes(here)) continue;
    const done = attempt(step);
    if (step.wait || step.vital) await done;
  }
}
