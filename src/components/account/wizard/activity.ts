/** How much somebody moves. These values are stored; their names and descriptions are in the catalogs. */
export const ACTIVITY_LEVELS = ['sedentary', 'light', 'moderate', 'active', 'very_active'] as const;
