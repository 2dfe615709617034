import type { AdaptiveTdee } from '@/domain/adaptive-tdee';
import type { Say } from '@/domain/text-key';
import { numberText } from '@/i18n/digits';

/** Texts of the usual length. Nobody sees them. They keep the room of an estimate that is being read. */
const AWAITED: Partial<AdaptiveTdee> = {
  ready: true,
  tdee: 2000,
  trendKgPerWeek: -0.25,
  confidence: 1,
  weightSource: 'manual',
};

/** Returns the numbers of an estimate as texts, even if there is no estimate yet. */
export function estimateText(estimate: AdaptiveTdee | null | undefined, say: Say) {
  const { ready, tdee, trendKgPerWeek, confidence, weightSource } =
    estimate === undefined ? AWAITED : (estimate ?? {});
  const trend = trendKgPerWeek ?? 0;
  return {
    tdee: ready ? (tdee ?? null) : null,
    available: estimate?.daysAvailable ?? 0,
    required: estimate?.daysRequired ?? 21,
    trend: (trend > 0 ? '+' : '') + numberText(trend, 2),
    /** In percent. */
    confidence: Math.round((confidence ?? 0) * 100),
    source: weightSource ? say(`goals_page.adaptive.sources.${weightSource}`) : '',
  };
}
