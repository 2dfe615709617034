import { storedUserId } from '@/app/session';
import { deviceStorage } from '@/platform/browser-storage';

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
  const stored = deviceStorage.readJson<Progress & { of: string }>(KEY);
  return stored?.of === whose() ? stored : null;
}

export const keepProgress = (progress: Progress | null) =>
  deviceStorage.write(KEY, progress && JSON.stringify({ of: whose(), ...progress }));
