import { isOnline } from './state';

interface Catalogue {
  getFoods(): Promise<unknown>;
  getMeals(): Promise<unknown>;
  getRecipes(): Promise<unknown>;
}

/**
 * Loads the foods, meals and recipes, so that the person can log without a connection later.
 * Returns whether it did.
 */
export async function warmOfflineCatalog(api: Catalogue): Promise<boolean> {
  if (!isOnline()) return false;
  try {
    await api.getFoods();
    await api.getMeals();
    await api.getRecipes();
    return true;
  } catch {
    return false;
  }
}
