/** How much somebody moves, as it is kept. What it is called and what it means stands in the catalogs. */
export const ACTIVITY_LEVELS = ['sedentary', 'light', 'moderate', 'active', 'very_active'] as const;
