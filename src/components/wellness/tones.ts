import type { Tone } from '@/domain/wellness/readiness-card';

/** The colours for words that judge a value. */
export const TONE_COLOURS: Record<Tone, string> = {
  good: 'var(--accent-strong)',
  warning: 'var(--warning)',
  bad: 'var(--danger)',
};
