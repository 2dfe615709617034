import type { LocalDataCounts, UploadReport } from '@/data/device/hand-over';
import type { OnPushProgress } from '@/data/sync';
import { translate } from '@/i18n';

const KINDS = ['foods', 'meals', 'recipes', 'diary', 'settings'] as const;
type Counts = Pick<LocalDataCounts, (typeof KINDS)[number]>;

/** Returns the kinds that have any records, each as the key of its text and the number. */
export const linesOf = (counts: Counts | UploadReport['success']) =>
  KINDS.filter((kind) => counts[kind] > 0).map(
    (kind) => [`settings_merge.counts.${kind}`, counts[kind]] as const,
  );

export const progressOf = (kind: Parameters<OnPushProgress>[0], done: number, count: number) => ({
  text: translate(`settings_merge.uploading.${kind}`, { done, count }),
  percent: Math.round((done / count) * 100),
});
