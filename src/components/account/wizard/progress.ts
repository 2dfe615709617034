import { storedUserId } from '@/app/session';

/**
 * How far somebody has come with the first questions. It is stored until they are finished, so that
 * a closed tab loses nothing.
 */
export interface Progress {
  /** The title of the step. */
  step: string;
  /** The answers contain no password and no key. */
  answers: Record<string, unknown>;
}

const KEY = 'zv:wizard';
/** Before there are accounts, the progress belongs to nobody. */
const whose = () => storedUserId() ?? '';

export function storedProgress(): Progress | null {
  try {
    const stored = JSON.parse(localStorage.getItem(KEY) ?? 'null') as
      (Progress & { of: string }) | null;
    return stored?.of === whose() ? stored : null;
  } catch {
    return null;
  }
}

export function keepProgress(progress: Progress | null): void {
  try {
    if (progress) localStorage.setItem(KEY, JSON.stringify({ of: whose(), ...progress }));
    else localStorage.removeItem(KEY);
  } catch {
    // If the storage is full or forbidden, the questions start from the beginning after a reload.
  }
}
