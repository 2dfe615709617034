import { get } from 'svelte/store';
import { explain } from '@/app/server/explain';
import type { Found } from '@/components/food-search/tabs';
import { acquireWakeLock, askForReply } from '@/assistant';
import { mealNames, pint, unitMeant, waterContainers } from '@/assistant/words';
import { firstPull } from '@/data/sync';
import { readAnswer, type ParsedItem, type ParseResult } from '@/domain/smart-log/answer';
import { buildSmartLogPrompt } from '@/domain/smart-log/prompt';
import { translate } from '@/i18n';
import { hasModel } from '../has-model';
import { KINDS } from './kinds';
import { openShelves, type Shelves } from './shelves';

/** One thing that was said, and the foods that may be meant, the best match first. */
export interface SaidItem {
  item: ParsedItem;
  candidates: readonly Found[];
  /** Why the search failed. */
  error?: string;
}
export interface Understood {
  text: string;
  /** The word for the meal. Null if none was named. */
  meal: string | null;
  /** Empty if the text mentions nothing to eat or drink. */
  matches: readonly SaidItem[];
}

async function ask(text: string, signal: AbortSignal): Promise<string> {
  const letSleep = await acquireWakeLock();
  const system = buildSmartLogPrompt(mealNames(), waterContainers(), pint());
  try {
    return (await askForReply({ system, messages: [{ role: 'user', text }] }, signal)).text;
  } finally {
    void letSleep();
  }
}

/** Asks the model to split the sentence into items. The app looks for their foods itself. */
async function parse(text: string, signal: AbortSignal): Promise<ParseResult> {
  if (!get(hasModel)) throw new Error(translate('smart_log.no_provider'));
  const answer = await ask(text, signal);
  const parsed = readAnswer(answer);
  if (parsed) {
    const items = parsed.items.map((item) => ({
      ...item,
      unit: item.unit && unitMeant(item.unit),
    }));
    return { ...parsed, items };
  }
  console.warn('[quick-log] AI returned non-JSON:', answer.trim().slice(0, 200));
  throw new Error(translate('smart_log.bad_answer'));
}

async function match(item: ParsedItem, shelves: Shelves): Promise<SaidItem> {
  try {
    return { item, candidates: await KINDS[item.kind].find(item, shelves) };
  } catch (error) {
    console.warn(`[quick-log] ${item.kind} search failed:`, (error as Error).message);
    return { item, candidates: [], error: explain(error) };
  }
}

/**
 * Finds the foods and drinks that a sentence mentions. A slow model may take minutes, until the
 * signal ends the question.
 */
export async function understand(text: string, signal: AbortSignal): Promise<Understood> {
  const said = text.trim();
  if (!said) return { text, meal: null, matches: [] };
  const { meal, items } = await parse(said, signal);
  await firstPull();
  const shelves = openShelves();
  return { text, meal, matches: await Promise.all(items.map((item) => match(item, shelves))) };
}
