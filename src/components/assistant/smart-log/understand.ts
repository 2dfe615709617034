import { get } from 'svelte/store';
import { explain } from '@/app/server/explain';
import { envLocks, settings } from '@/app/settings';
import type { Found } from '@/components/food-search/tabs';
import { acquireWakeLock, askForReply } from '@/assistant';
import { mealNames } from '@/assistant/today';
import { readAnswer, type ParsedItem, type ParseResult } from '@/domain/smart-log/answer';
import { buildSmartLogPrompt } from '@/domain/smart-log/prompt';
import { KINDS } from './kinds';
import { openShelves, type Shelves } from './shelves';

/** One thing that was said, and what may be meant by it, the best first. */
export interface Match {
  item: ParsedItem;
  candidates: readonly Found[];
  /** Why nobody knows. */
  error?: string;
}
export interface Understood {
  text: string;
  /** The word for the meal; null where none was named. */
  meal: string | null;
  /** None where the text holds nothing to eat or drink. */
  matches: readonly Match[];
}

/** Nobody waits longer for a model. */
const PATIENCE = 60_000;

async function ask(text: string): Promise<string> {
  const ending = new AbortController();
  const tooLong = new Error('The AI provider did not answer. Try again.');
  const timer = setTimeout(() => ending.abort(tooLong), PATIENCE);
  const letSleep = await acquireWakeLock();
  const system = buildSmartLogPrompt(mealNames(), settings.waterContainers.get() ?? []);
  try {
    return (await askForReply({ system, messages: [{ role: 'user', text }] }, ending.signal)).text;
  } finally {
    clearTimeout(timer);
    void letSleep();
  }
}

/** Asks the model once; all else is found without it. */
async function parse(text: string): Promise<ParseResult> {
  const hasProvider =
    get(envLocks).ai || settings.aiApiKey.get() || settings.aiProvider.get() === 'oai-compat';
  if (!hasProvider)
    throw new Error('AI provider not configured. Set up the AI Assistant in Settings first.');
  const answer = await ask(text);
  const parsed = readAnswer(answer);
  if (parsed) return parsed;
  console.warn('[quick-log] AI returned non-JSON:', answer.trim().slice(0, 200));
  throw new Error('AI parser returned invalid JSON. Try rephrasing your input.');
}

async function match(item: ParsedItem, shelves: Shelves): Promise<Match> {
  try {
    return { item, candidates: await KINDS[item.kind].find(item, shelves) };
  } catch (error) {
    console.warn(`[quick-log] ${item.kind} search failed:`, (error as Error).message);
    return { item, candidates: [], error: explain(error) };
  }
}

/** What somebody says that they ate and drank, found among what there is. */
export async function understand(text: string): Promise<Understood> {
  const said = text.trim();
  if (!said) return { text, meal: null, matches: [] };
  const { meal, items } = await parse(said);
  const shelves = openShelves();
  return { text, meal, matches: await Promise.all(items.map((item) => match(item, shelves))) };
}
