import { translate } from '@/i18n';
import type { Question, Reply, Round, ToolCall } from './question';

const MOST_ROUNDS = 5;

/** Asks until the model answers in words. Its calls run one after the other, in their order. */
export async function converse(
  question: Question,
  ask: (question: Question) => Promise<Reply>,
  run: (call: ToolCall) => Promise<unknown>,
): Promise<string> {
  const rounds: Round[] = [];
  while (rounds.length < MOST_ROUNDS) {
    const { text, calls, turn } = await ask({ ...question, rounds });
    if (!calls.length) return text;
    const results: Round['results'] = [];
    for (const call of calls) results.push({ call, result: await run(call) });
    rounds.push({ turn, results });
  }
  throw new Error(translate('kivo.errors.too_many_rounds'));
}
