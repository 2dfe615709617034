/** A day's meals until somebody has named their own. */
export const USUAL_MEALS = ['Breakfast', 'Lunch', 'Dinner', 'Snacks'];
