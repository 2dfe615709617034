/*
 * Changes the goals, the water goal and the goal templates, which live in shared settings stores,
 * and tells the person about the result. Removing one goal or all of them waits for a confirmation
 * first, and a refusal leaves the stores as they were. Templates link the two kinds of goals:
 * saving one reads both stores, and applying one writes back to them.
 */
import { confirmDialog, say, showSuccess } from '@/app/notices';
import { confirmSettings, settings } from '@/app/settings';
import type { GoalField } from '@/domain/goal-fields';
import { makeTemplate } from '@/domain/goal-templates';
import { migrateKilojouleGoal } from '@/domain/goals';
import { withMacroPreset, type MACRO_PRESETS } from '@/domain/macro-goals';
import type { Goal, GoalTemplate } from '@/domain/records';
import { waterToMl } from '@/domain/water';
import { translate } from '@/i18n';
import { now } from '@/platform/clock';

const { goals, goalTemplates, waterGoalMl, waterUnit } = settings;

export function saveGoal({ id }: GoalField, goal: Goal): void {
  // Copying the others first means that only the goal with this id is replaced or added.
  goals.update((all) => ({ ...all, [id]: goal }));
  confirmSettings([`goals.${id}`]);
  showSuccess(translate('goals.toast.goal_saved'));
}

/** Deletes a goal if the person agrees. Returns whether they did. */
export async function removeGoal({ id, label }: GoalField): Promise<boolean> {
  const agreed = await confirmDialog({
    title: translate('goals_page.remove.one', { goal: translate(label) }),
    confirmText: translate('diary.water.remove'),
    dangerous: true,
  });
  // The key itself is dropped, so the goal is absent afterwards rather than stored as empty.
  if (agreed) goals.update(({ [id]: _removed, ...otherGoals }) => otherGoals);
  return agreed;
}

export async function resetGoals(): Promise<void> {
  const agreed = await confirmDialog({
    title: translate('goals_page.remove.all'),
    message: translate('goals_page.remove.all_msg'),
    confirmText: translate('goals_page.rail.reset'),
    dangerous: true,
  });
  if (!agreed) return;
  goals.set({});
  showSuccess(translate('goals_page.toast.cleared'));
}

export function applyMacroPreset(preset: (typeof MACRO_PRESETS)[number]): void {
  goals.update((all) => withMacroPreset(all, preset));
  showSuccess(translate('goals_page.toast.macros_set'));
}

export function saveWaterGoal(typed: string): void {
  waterGoalMl.set(waterToMl(typed, waterUnit.get()));
  confirmSettings(['waterGoalMl']);
  showSuccess(translate('goals.toast.water_goal_saved'));
}

export function saveGoalTemplate(name: string): void {
  const template = makeTemplate(name, goals.get(), waterGoalMl.get(), now());
  // Nothing compares names, so a second template with the same name is added after the first.
  goalTemplates.update((all) => [...all, template]);
  showSuccess(translate('goals.toast.template_saved'));
}

export function applyGoalTemplate(template: GoalTemplate): void {
  // This replaces the whole set instead of merging, so current goals that the template lacks are
  // lost.
  goals.set(migrateKilojouleGoal(template.goals));
  // A template without a water goal keeps the current one, while a stored 0 is still applied.
  if (template.waterGoalMl != null) waterGoalMl.set(template.waterGoalMl);
  showSuccess(translate('goals.toast.template_applied', { name: template.name }));
}

export function deleteGoalTemplate(id: GoalTemplate['id']): void {
  // Templates are matched by id, so others with the same name stay.
  goalTemplates.update((all) => all.filter((template) => template.id !== id));
  say(translate('foods.toast.deleted'));
}
