/** How much somebody moves, as it is kept and as it is said. */
export const ACTIVITY_LEVELS = [
  { value: 'sedentary', label: 'Sedentary', text: 'Little or no exercise' },
  { value: 'light', label: 'Lightly Active', text: 'Light exercise 1–3 days/week' },
  { value: 'moderate', label: 'Moderately Active', text: 'Moderate exercise 3–5 days/week' },
  { value: 'active', label: 'Very Active', text: 'Hard exercise 6–7 days/week' },
  {
    value: 'very_active',
    label: 'Extremely Active',
    text: 'Very hard exercise & physical job',
  },
] as const;
