import { getWay, type Way } from '@/app/runtime';

export interface Step {
  name: string;
  /** The ways of running in which this step applies. Without it the step always does. */
  in?: Way[];
  /** The next steps wait for its result. */
  wait?: true;
  /**
   * Whether the app can't work without it. If it fails, the start ends, and the next vital step
   * waits for it.
   */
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
  const here = getWay();
  let vital: Promise<void> | undefined;
  for (const step of steps) {
    if (step.in && !step.in.includes(here)) continue;
    if (step.vital) await vital;
    const done = attempt(step);
    if (step.wait) await done;
    else if (step.vital) {
      vital = done;
      // This may fail before anybody waits for it.
      vital.catch(() => {});
    }
  }
  await vital;
}
