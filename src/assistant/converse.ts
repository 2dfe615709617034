import { translate } from '@/i18n';
import type { Question, Reply, Round, ToolCall } from './question';

const MOST_ROUNDS = 5;

/**
 * Asks until the model answers in words. The tools that it calls run one after the other, in their
 * order.
 */
export async function converse(
  question: Question,
  ask: (question: Question) => Promise<Reply>,
  run: (call: ToolCall) => Promise<unknown>,
): Promise<Pick<Reply, 'text' | 'isCut'>> {
  const rounds: Round[] = [];
  while (rounds.length < MOST_ROUNDS) {
    const { text, isCut, calls, turn } = await ask({ ...question, rounds });
    if (!calls.length) return { text, isCut };
    const results: Round['results'] = [];
    for (const call of calls) results.push({ call, result: await run(call) });
    rounds.push({ turn, results });
  }
  throw new Error(translate('kivo.errors.too_many_rounds'));
}
