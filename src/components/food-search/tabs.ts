import { settings, type SettingStore } from '@/app/settings';
import { ZvApi } from '@/data/api';
import type { EditorHandover } from '@/day';
import type { ListOrder } from '@/domain/catalogue-order';
import type { RowId, ServerId } from '@/domain/ids';
import type { FoundFood } from '@/domain/food-sources/found-food';
import type { Food, Meal, MealDraft } from '@/domain/records';
import type { TextKey } from '@/i18n';

/** A search result. If it has no id, it comes from an outside source and isn't in the catalogue yet. */
export type Found = FoundFood & Partial<Pick<MealDraft, 'items' | 'is_recipe' | 'servings'>>;
export type CatalogueRecord = Food | Meal;
export const isOwn = ({ id, _shared_by }: Found) => id !== undefined && !_shared_by;

/** One of the catalogue's lists. */
export interface Tab {
  label: TextKey;
  /**
   * Whole sentences about a record of this list, because a name changes within a sentence in many
   * languages.
   */
  texts: {
    add: TextKey;
    addThis: TextKey;
    /** The title above the ingredients. `name` is that of the record. */
    partsOf: TextKey;
    noneYet: TextKey;
  };
  icon: string;
  /** The list's name for the food editor. */
  store: EditorHandover['foodStore'];
  order: SettingStore<ListOrder>;
  /** The list's name in the server's answers about sharing. */
  shares: 'foods' | 'meals' | 'recipes';
  own: () => Promise<CatalogueRecord[]>;
  /** Returns what others share. The person's own records may be among them. */
  group: () => Promise<CatalogueRecord[]>;
  /** Copies somebody else's record. The id is theirs. */
  copy: (id: ServerId) => Promise<CatalogueRecord>;
  remove: (id: RowId) => Promise<unknown>;
}

const meals = {
  copy: (id: ServerId) => ZvApi.copyMeal(id),
  remove: (id: RowId) => ZvApi.deleteMeal(id),
};

export const FOODS: Tab = {
  label: 'foods.tabs.foods',
  texts: {
    add: 'diary.add_food',
    addThis: 'foods.add_this.food',
    partsOf: 'foods.parts_of.food',
    noneYet: 'foods.none_yet.foods',
  },
  icon: 'restaurant',
  store: 'foodList',
  order: settings.foodsSort,
  shares: 'foods',
  own: () => ZvApi.getFoods(),
  group: () => ZvApi.getGroupFoods(),
  copy: (id) => ZvApi.copyFood(id),
  remove: (id) => ZvApi.deleteFood(id),
};
export const MEALS: Tab = {
  ...meals,
  label: 'foods.tabs.meals',
  texts: {
    add: 'foods.add.meal',
    addThis: 'foods.add_this.meal',
    partsOf: 'foods.parts_of.meal',
    noneYet: 'foods.none_yet.meals',
  },
  icon: 'dinner_dining',
  store: 'meals',
  order: settings.mealsSort,
  shares: 'meals',
  own: () => ZvApi.getMeals(),
  group: () => ZvApi.getGroupMeals(),
};
export const RECIPES: Tab = {
  ...meals,
  label: 'foods.tabs.recipes',
  texts: {
    add: 'foods.add.recipe',
    addThis: 'foods.add_this.recipe',
    partsOf: 'foods.parts_of.recipe',
    noneYet: 'foods.none_yet.recipes',
  },
  icon: 'menu_book',
  store: 'recipes',
  order: settings.recipesSort,
  shares: 'recipes',
  own: () => ZvApi.getRecipes(),
  group: () => ZvApi.getGroupRecipes(),
};
export const TABS: readonly Tab[] = [FOODS, MEALS, RECIPES];
