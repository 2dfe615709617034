import { allTexts } from '@/i18n';
import { rows } from './features';

let begin: () => void;
const firstScreen = new Promise<void>((resolve) => (begin = resolve));

/** Loads what isn't part of the first screen after it, together with the texts that it needs. */
export async function later<Module>(load: () => Promise<Module>): Promise<Module> {
  await firstScreen;
  const [module] = await Promise.all([load(), allTexts().catch(() => {})]);
  return module;
}

/**
 * To be called once the first screen is drawn. Whatever a tap may open is fetched now, in case the network
 * goes away.
 */
export async function endFirstScreen() {
  begin();
  for (const { sheets = {}, entryActions, mealActions } of rows)
    for (const load of [...Object.values(sheets), entryActions, mealActions])
      await load?.().catch(() => {});
}
