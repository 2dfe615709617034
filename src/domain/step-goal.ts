import type { Voice } from './text-key';

/** A message about a day's steps. It is shown once a day, by its key. */
export interface StepNews {
  key: 'steps_hit' | 'steps_midday';
  title: string;
  body: string;
  priority: number;
}

type Switch = 'notifStepGoal' | 'notifGoalCelebrations';

/**
 * Returns the setting for which a message about steps is sent, if one is on. Those who want to hear of
 * all their goals also hear of this one.
 */
export const stepSwitch = ({ key }: StepNews, wishes: Record<Switch, unknown>): Switch | null => {
  if (wishes.notifStepGoal) return 'notifStepGoal';
  return key === 'steps_hit' && wishes.notifGoalCelebrations ? 'notifGoalCelebrations' : null;
};

const isMidday = (hour: number) => hour >= 12 && hour < 15;

/** Returns the message that the goal is reached or, at midday, that the steps are behind. */
export function stepNews(
  steps: number | null | undefined,
  goal: number | null | undefined,
  hour: number,
  { say, number }: Pick<Voice, 'say' | 'number'>,
): StepNews | null {
  if (!steps || !goal) return null;
  const written = (target: number) => ({ value: number(steps), target: number(target) });
  if (steps >= goal)
    return {
      key: 'steps_hit',
      title: say('celebrations.steps'),
      body: say('celebrations.reached.steps', written(goal)),
      priority: 5,
    };
  if (!isMidday(hour) || steps >= goal / 2) return null;
  return {
    key: 'steps_midday',
    title: say('celebrations.steps_midday'),
    body: say('celebrations.reached.steps_missing', written(goal - steps)),
    priority: 4,
  };
}
