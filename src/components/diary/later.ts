import { rows } from './features';

let begin: () => void;
const firstScreen = new Promise<void>((resolve) => (begin = resolve));

/** Waits for the first screen, which nothing else may slow down. */
export async function later<Module>(load: () => Promise<Module>): Promise<Module> {
  await firstScreen;
  return load();
}

/** The first screen is there. Whatever a tap may open is fetched now: the network may be gone then. */
export async function endFirstScreen() {
  begin();
  for (const { sheets = {}, entryActions, mealActions } of rows)
    for (const load of [...Object.values(sheets), entryActions, mealActions])
      await load?.().catch(() => {});
}
