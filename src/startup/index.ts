/*
 * Runs all steps of the start; if a vital one fails, the error page replaces the screen.
 */
import { showFailure } from './screen';
import { runSteps } from './steps';
import { steps } from './table';

export async function start(): Promise<void> {
  try {
    await runSteps(steps);
  } catch (error) {
    console.error('DB init failed:', error);
    await showFailure();
  }
}
