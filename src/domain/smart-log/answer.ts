import { positiveOr, readNumber } from '../arithmetic';

export const KINDS = ['food', 'meal', 'recipe', 'yesterday', 'water'] as const;
export type SaidKind = (typeof KINDS)[number];

/** One thing that somebody ate or drank, as they said it. */
export interface ParsedItem {
  name: string;
  quantity: number;
  unit: string | null;
  kind: SaidKind;
}
/** The parts of a sentence. */
export interface ParseResult {
  /** The word for the meal, or null if there was none. */
  meal: string | null;
  items: ParsedItem[];
}

const textOf = (value: unknown) => (typeof value === 'string' && value.trim()) || null;

function itemOf(entry: unknown): ParsedItem[] {
  const { name, quantity, unit, kind } = (entry ?? {}) as Record<string, unknown>;
  const said = String(name || '').trim();
  if (!said) return [];
  return [
    {
      name: said,
      // "2-3" is no subtraction. Its first number counts.
      quantity: positiveOr(positiveOr(1, quantity), readNumber(quantity)),
      unit: textOf(unit),
      kind: KINDS.find((one) => one === kind) ?? 'food',
    },
  ];
}

/** Reads a model's answer. Returns null if it isn't in the form that was asked for. */
export function readAnswer(answer: string): ParseResult | null {
  const fenced = /```(?:json)?([^]*?)```/.exec(answer)?.[1];
  try {
    const { meal, items } = JSON.parse((fenced ?? answer).trim());
    return { meal: textOf(meal), items: Array.isArray(items) ? items.flatMap(itemOf) : [] };
  } catch {
    return null;
  }
}
