import type { ReadinessParts, ReadinessResult } from './readiness-card';

const LEADS: [from: number, text: string][] = [
  [80, "You're well-recovered today."],
  [65, 'Solid recovery — you can train normally.'],
  [50, 'Moderate recovery — go lighter than usual today.'],
  [-Infinity, 'Recovery is low. Treat this as a deload day.'],
];
const ALL_WELL: [from: number, text: string][] = [
  [
    80,
    'Every component is strong. Good day for harder training, longer sessions, or a PR attempt.',
  ],
  [65, 'All signals are healthy — train as planned.'],
  [
    -Infinity,
    'Components look fine individually — likely cumulative fatigue from the week. A lighter session today still makes sense.',
  ],
];
const textFor = (score: number, texts: typeof LEADS) => texts.find(([from]) => score >= from)![1];

/** What to say of each part when it is the weakest: far too low, or only a little. */
const WEAK: Record<string, (parts: ReadinessParts) => [low: string, lowish: string]> = {
  hrv_score: ({ hrv_today, hrv_baseline }) => [
    `Your HRV (${hrv_today}ms) is well below your ${hrv_baseline}ms baseline — recovery is the priority. Hydrate, eat enough, and prioritize sleep tonight.`,
    `HRV (${hrv_today}ms) is below your ${hrv_baseline}ms baseline — the dominant signal here. Light activity will help recovery more than a hard session.`,
  ],
  rhr_score: ({ rhr_today, rhr_baseline }) => [
    `Resting HR is elevated (${rhr_today} vs ${rhr_baseline} baseline) — possible early sign of illness or under-recovery.`,
    `Resting HR (${rhr_today}) is up from your ${rhr_baseline} baseline. Watch for early illness signs and keep intensity in check.`,
  ],
  sleep_score_used: ({ sleep_score_used }) => [
    `Last night's sleep (${sleep_score_used}) is dragging this down. Cap caffeine after noon and aim for an earlier bedtime.`,
    `Sleep (${sleep_score_used}) is the weakest signal today. An earlier bedtime tonight will pay back tomorrow.`,
  ],
};

function driverOf(score: number, parts: ReadinessParts): string {
  const penalty = parts.activity_penalty + parts.interaction_penalty;
  // A strained heart alone costs as much, and no effort is to blame for it.
  if (penalty >= 8 && parts.activity_penalty)
    return `Yesterday's activity load is the main drag (penalty −${penalty}) — your body's still paying it back from a hard effort.`;
  const { hrv_score, rhr_score, sleep_score_used, rhr_today, rhr_baseline } = parts;
  // The usual heart rate, or an unknown one, has a low score too, and weighs on nobody.
  const isRhrUp = rhr_today !== null && rhr_baseline !== null && rhr_today > rhr_baseline;
  const scores = { hrv_score, ...(isRhrUp && { rhr_score }), sleep_score_used };
  const [weakest, value] = Object.entries(scores).reduce((low, one) =>
    one[1] < low[1] ? one : low,
  );
  if (value >= 65) return textFor(score, ALL_WELL);
  const [low, lowish] = WEAK[weakest]!(parts);
  return value < 50 ? low : lowish;
}

/** What a person may make of their readiness; null where the parts of the score are unknown. */
export function readinessInsight(result: ReadinessResult | null) {
  if (!result || result.calibrating || !result.parts) return null;
  const { score, parts } = result;
  return { lead: textFor(score, LEADS), driver: driverOf(score, parts) };
}
