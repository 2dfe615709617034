import { systemPrompt } from '@/domain/assistant/prompt';
import type { DateKey, NutritionMap } from '@/domain/records';
import { converse } from './converse';
import { askForReply } from './index';
import type { Message } from './question';
import { situation } from './today';
import { runTool, toolsFor } from './tools';

/** A card that the person may log from or keep. Its fields are checked. */
export type Proposal =
  | {
      kind: 'calories';
      /** May be the empty text. */
      name: string;
      /** A place among the person's meals. */
      meal: number;
      date: DateKey;
      /** Whole grams. */
      serving_grams: number | null;
      /** "1 plate"; may be the empty text. */
      serving_size: string;
      /** Of the whole serving; `calories` is above 0. */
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
  /** The last words of the conversation, a picture on the last one at most. */
  messages: Message[];
  /** A card is showing that nobody has committed yet. */
  hasProposal: boolean;
  /** Clearing, signing out or another account ends the turn: nothing more is shown, stored or logged. */
  signal: AbortSignal;
  /** "Fetching … …" */
  onStatus(text: string): void;
  /** "Logged 1,200 kcal to Lunch": the app's own words, from the stored entry. */
  onWritten(line: string): void;
  onProposal(proposal: Proposal): void;
}

const isSaid = ({ text, picture }: Message) => !!text.trim() || !!picture;

/** Providers refuse blank words, and a conversation that begins with their own. */
function conversationOf(messages: readonly Message[]): Message[] {
  const said = messages.filter(isSaid);
  const first = said.findIndex(({ role }) => role === 'user');
  return said.slice(Math.max(0, first));
}

async function converseFor(turn: Turn): Promise<string> {
  const { signal, onStatus } = turn;
  const system = systemPrompt(await situation());
  signal.throwIfAborted();
  const answer = await converse(
    { system, messages: conversationOf(turn.messages), tools: toolsFor(turn) },
    (question) => askForReply(question, signal),
    (call) => {
      signal.throwIfAborted();
      onStatus(`Fetching ${call.name.replaceAll('_', ' ')}…`);
      return runTool(call, turn);
    },
  );
  signal.throwIfAborted();
  if (!answer.trim()) throw new Error('The assistant gave no answer. Try again.');
  return answer;
}

/** What the model answers after all its calls. Rejects when the turn fails, and at once when it is ended. */
export function answerTurn(turn: Turn): Promise<string> {
  const { signal } = turn;
  const ended = new Promise<never>((_, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason), { once: true });
  });
  return Promise.race([ended, converseFor(turn)]);
}
