/** The names of the meals until the person has chosen their own. */
export const USUAL_MEALS = ['Breakfast', 'Lunch', 'Dinner', 'Snacks'];
