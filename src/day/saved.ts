import type { DiaryDay } from '@/domain/records';

type Listener = (day: DiaryDay) => void;
const listeners = new Set<Listener>();

/** Calls the listener with every day that was saved or completed here. Returns a function that stops it. */
export function onDaySaved(listener: Listener): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/**
 * Called by whatever writes a day. A day that is only known in part is not passed on: its sums would be
 * wrong.
 */
export function tellSaved(day: DiaryDay | null): void {
  if (!day || day._unread) return;
  for (const listener of listeners) listener(day);
}
