import { ZvApi } from '@/data/api';
import { draftScope } from '@/data/device/drafts';
import { pickUp, type EditorHandover } from '@/day';
import type { RowId } from '@/domain/ids';
import type { FoodDraft } from '@/domain/records';
import { translate } from '@/i18n';

/** What the food editor was opened for. */
export interface Opening {
  /** A food of the catalogue. */
  id?: RowId;
  /** As the screen before had it; without it the catalogue is asked. */
  food?: FoodDraft;
  /** The meal of the diary that the food is for. */
  log: EditorHandover['foodDiaryCtx'];
  /** Back to the screen that opened the editor. */
  steps: number;
}

interface Entry {
  foodEditor?: Opening & { scope: string };
}

/**
 * The history keeps it with the address: after a reload in the middle, the food is still for the same
 * meal. A food of the catalogue is read again then, since it may have changed.
 */
export function keepOpening({ food, ...opening }: Opening): void {
  const foodEditor = { ...opening, ...(!opening.id && { food }), scope: draftScope() };
  try {
    history.replaceState(
      { ...history.state, foodEditor: JSON.parse(JSON.stringify(foodEditor)) },
      '',
    );
  } catch {
    // Too large for the history: a reload then opens a new food.
  }
}

/** Of the screen that opens; `id` stands in its address. */
export function takeOpening(id?: string): Opening {
  const food = pickUp('foodPrefill') ?? undefined;
  const [log, steps] = [pickUp('foodDiaryCtx'), pickUp('foodSteps')];
  const kept = (history.state as Entry | null)?.foodEditor;
  if (kept?.scope === draftScope()) return kept;

  // Somebody else's food has a number of its own.
  const own = food ? (food._shared_by ? undefined : food.id) : ((Number(id) || undefined) as RowId);
  const opening = { id: own, food, log, steps };
  keepOpening(opening);
  return opening;
}

/** The food to edit; an empty one is new. Fails when it can't be read. */
export async function openedFood({ id, food }: Opening): Promise<Partial<FoodDraft>> {
  if (food || !id) return food ?? {};
  const kept = await ZvApi.getFood(id);
  if (!kept) throw new Error(translate('food_editor.gone'));
  return kept;
}
