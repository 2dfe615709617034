import type { DiaryDay } from '@/domain/records';

type Listener = (day: DiaryDay) => void;
const listeners = new Set<Listener>();

/** Hears of every day that was saved here, and answers how to stop. */
export function onDaySaved(listener: Listener): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** Only `changeDay` calls this. */
export function tellSaved(day: DiaryDay): void {
  for (const listener of listeners) listener(day);
}
