/*
 * Checks that a meal's name, in upper or lower case, gets the icon of the first row that matches.
 */
import { expect, it } from 'vitest';
import { mealIcon } from './meal-icon';

// "Afternoon Snack" contains "noon", and the lunch row comes before the snack row.
it.each([
  ['Brunch', 'free_breakfast'],
  ['Petit-déjeuner', 'free_breakfast'],
  ['Abendessen', 'dinner_dining'],
  ['Afternoon Snack', 'lunch_dining'],
  ['Late Evening Snack', 'dinner_dining'],
  ['Cookie Treat', 'cookie'],
  ['Post-workout shake', 'local_cafe'],
  ['Meal 5', 'restaurant'],
])('%s has the icon %s', (meal, icon) => expect(mealIcon(meal)).toBe(icon));
