import type { Tone } from '@/domain/wellness/readiness-card';

/** The colour of words that judge. */
export const TONES: Record<Tone, string> = {
  good: 'var(--accent-strong)',
  warning: 'var(--warning)',
  bad: 'var(--danger)',
};
