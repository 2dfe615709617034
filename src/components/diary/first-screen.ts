import { allTexts } from '@/i18n';
import { loadPatiently } from '@/platform/scripts';
import { featureRows } from './features';

let begin: () => void;
const firstScreen = new Promise<void>((resolve) => (begin = resolve));

/** Loads something after the first screen, together with the texts that it needs. */
export async function loadAfterFirstScreen<Module>(load: () => Promise<Module>): Promise<Module> {
  await firstScreen;
  const [module] = await loadPatiently(() => Promise.all([load(), allTexts()]));
  return module;
}

/**
 * Call this once the first screen is drawn. It loads everything that a tap may open, in case the
 * connection is lost later.
 */
export async function endFirstScreen() {
  begin();
  for (const { sheets = {}, entryActions, mealActions } of featureRows)
    for (const load of [...Object.values(sheets), entryActions, mealActions])
      await load?.().catch(() => {});
}
