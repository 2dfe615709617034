import { firstPull } from '@/data/sync';
import type { ToolCall, ToolOffer } from '../question';
import type { Turn } from '../turn';
import * as diary from './diary';
import * as habits from './habits';
import { add_activity_entry, log_quick_calories } from './log';
import { log_food } from './log-food';
import * as measured from './measured';
import { propose_food, propose_quick_calories } from './propose';
import type { Tool } from './tool';

/** The tools that a model may call. They look up, log or propose; none changes or deletes anything. */
export const TOOLS: Readonly<Record<string, Tool>> = {
  get_wellness_data: measured.get_wellness_data,
  get_body_composition: measured.get_body_composition,
  get_diary: diary.get_diary,
  get_meals: habits.get_meals,
  get_workouts: measured.get_workouts,
  get_goals: habits.get_goals,
  add_activity_entry,
  get_diary_averages: diary.get_diary_averages,
  get_logging_streak: diary.get_logging_streak,
  get_fasting_history: habits.get_fasting_history,
  get_adaptive_tdee: habits.get_adaptive_tdee,
  log_food,
  log_quick_calories,
  propose_quick_calories,
  propose_food,
  get_activity_log: diary.get_activity_log,
};

const offered = (turn: Turn) =>
  Object.entries(TOOLS).filter(([, { isOffered }]) => isOffered?.(turn) ?? true);

export const toolsFor = (turn: Turn): ToolOffer[] =>
  offered(turn).map(([name, { description, parameters }]) => ({ name, description, parameters }));

/**
 * Runs a call and returns its result. A failure is returned as `error`, so that the model can react to it.
 */
export async function runTool({ name, args }: ToolCall, turn: Turn): Promise<object> {
  const [, tool] = offered(turn).find(([known]) => known === name) ?? [];
  if (!tool) return { error: `Unknown tool: ${name}` };
  try {
    await firstPull();
    return await tool.run(args, turn);
  } catch (error) {
    turn.signal.throwIfAborted();
    return { error: (error as Error).message || 'Tool execution failed' };
  }
}
