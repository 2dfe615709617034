import { getWay, type Way } from '@/app/runtime';

export interface Step {
  name: string;
  /** Where it runs; everywhere when left out. */
  in?: Way[];
  /** The next steps wait for its result. */
  wait?: true;
  /** Without it there is no app: its failure ends the start. The next vital step waits for it. */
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
      // It may fail before anybody waits for it.
      vital.catch(() => {});
    }
  }
  await vital;
}
