import type { AdaptiveTdee } from '@/domain/adaptive-tdee';

const capital = (text: string) => text.slice(0, 1).toUpperCase() + text.slice(1);

/** What an estimate says of itself, also where there is none. */
export function estimateText(estimate: AdaptiveTdee | null | undefined) {
  const { ready, tdee, trendKgPerWeek, confidence, weightSource } = estimate ?? {};
  const trend = trendKgPerWeek ?? 0;
  return {
    tdee: ready ? (tdee ?? null) : null,
    available: estimate?.daysAvailable ?? 0,
    required: estimate?.daysRequired ?? 21,
    trend: `${trend > 0 ? '+' : ''}${trend}`,
    confidence: `${Math.round((confidence ?? 0) * 100)}%`,
    source: capital(weightSource ?? ''),
  };
}
