import type { DiaryDay } from '@/domain/records';

type Listener = (day: DiaryDay) => void;
const listeners = new Set<Listener>();

/** Hears of every day that was saved or completed here, and answers how to stop. */
export function onDaySaved(listener: Listener): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** Only what writes a day calls this. One that is known in part adds up to nothing that is true. */
export function tellSaved(day: DiaryDay | null): void {
  if (!day || day._unread) return;
  for (const listener of listeners) listener(day);
}
