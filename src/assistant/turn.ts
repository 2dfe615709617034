import { systemPrompt } from '@/domain/assistant/prompt';
import type { DateKey, NutritionMap } from '@/domain/records';
import { translate } from '@/i18n';
import { converse } from './converse';
import { askForReply } from './index';
import type { ModelMessage } from './question';
import { situation } from './today';
import { runTool, toolsFor } from './tools';

/** A card with a food or a calorie count that the person may save. Its fields are valid. */
export type Proposal =
  | {
      kind: 'calories';
      /** May be the empty text. */
      name: string;
      /** The index of the meal. */
      meal: number;
      date: DateKey;
      /** The weight in whole grams. */
      serving_grams: number | null;
      /** "1 plate"; may be the empty text. */
      serving_size: string;
      /** The values of the whole serving. `calories` is above 0. */
      nutrition: NutritionMap;
    }
  | {
      kind: 'food';
      name: string;
      /** May be the empty text, as may `notes`. */
      brand: string;
      /** The amount that `nutrition` describes, a whole number. */
      portion: number;
      unit: string;
      nutrition: NutritionMap;
      notes: string;
    };

export interface Turn {
  /** The end of the conversation. Only the last message may have a picture. */
  messages: ModelMessage[];
  /** Whether a card is shown that the person hasn't decided about. */
  hasProposal: boolean;
  /** Clearing, signing out or another account ends the turn: nothing more is shown, stored or logged. */
  signal: AbortSignal;
  /** Called with a text that says what is being looked up. */
  onStatus(text: string): void;
  /**
   * Called with a line in the app's own words once something was logged, such as "Logged 1,200 kcal
   * to Lunch".
   */
  onWritten(line: string): void;
  onProposal(proposal: Proposal): void;
}

const isSaid = ({ text, picture }: ModelMessage) => !!text.trim() || !!picture;

/** Providers refuse blank messages, and conversations that begin with the assistant. */
function conversationOf(messages: readonly ModelMessage[]): ModelMessage[] {
  const said = messages.filter(isSaid);
  const first = said.findIndex(({ role }) => role === 'user');
  return said.slice(Math.max(0, first));
}

async function converseFor(turn: Turn): Promise<string> {
  const { signal, onStatus } = turn;
  const system = systemPrompt(await situation());
  signal.throwIfAborted();
  const { text, isCut } = await converse(
    { system, messages: conversationOf(turn.messages), tools: toolsFor(turn) },
    (question) => askForReply(question, signal),
    (call) => {
      signal.throwIfAborted();
      onStatus(translate(`kivo.fetching.${call.name}`, undefined, '…'));
      return runTool(call, turn);
    },
  );
  signal.throwIfAborted();
  if (!text.trim()) throw new Error(translate('kivo.errors.no_answer'));
  return isCut ? `${text.trimEnd()}…\n\n${translate('kivo.cut_off')}` : text;
}

/**
 * Returns the model's answer once all its calls are done. Rejects if the turn fails, or as soon as
 * it is ended.
 */
export function answerTurn(turn: Turn): Promise<string> {
  const { signal } = turn;
  const ended = new Promise<never>((_, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason), { once: true });
  });
  return Promise.race([ended, converseFor(turn)]);
}
