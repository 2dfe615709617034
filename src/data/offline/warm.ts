import { isOnline } from './state';

interface Catalogue {
  getFoods(): Promise<unknown>;
  getMeals(): Promise<unknown>;
  getRecipes(): Promise<unknown>;
}

/** Reads what a person logs from, which keeps it here for a time without a connection. Answers whether it did. */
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
