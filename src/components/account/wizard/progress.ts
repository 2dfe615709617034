import { storedUserId } from '@/app/session';

/** Where somebody is in the first questions, until they are through: a closed tab loses none of it. */
export interface Progress {
  /** The title of the step. */
  step: string;
  /** No password and no key is among them. */
  answers: Record<string, unknown>;
}

const KEY = 'zv:wizard';
/** Before there are accounts it is nobody's. */
const whose = () => storedUserId() ?? '';

export function storedProgress(): Progress | null {
  try {
    const kept = JSON.parse(localStorage.getItem(KEY) ?? 'null') as
      (Progress & { of: string }) | null;
    return kept?.of === whose() ? kept : null;
  } catch {
    return null;
  }
}

export function keepProgress(progress: Progress | null): void {
  try {
    if (progress) localStorage.setItem(KEY, JSON.stringify({ of: whose(), ...progress }));
    else localStorage.removeItem(KEY);
  } catch {
    // A full or forbidden storage only means that the questions begin anew.
  }
}
