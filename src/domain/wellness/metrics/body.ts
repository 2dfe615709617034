import type { MetricRow } from './row';

export const BODY: Record<string, MetricRow> = {
  weight_kg: {
    label: 'Weight',
    icon: 'monitor_weight',
    fmt: 'weight',
    desc: 'Current body weight from your scale.',
  },
  body_fat_pct: {
    label: 'Body Fat',
    unit: '%',
    icon: 'percent',
    fmt: 'decimal',
    desc: 'Percentage of total body weight that is fat tissue. Healthy ranges vary by age and sex.',
  },
  muscle_mass_kg: {
    label: 'Muscle Mass',
    icon: 'fitness_center',
    fmt: 'weight',
    desc: 'Total skeletal muscle mass. Higher values indicate better strength and metabolic health.',
  },
  bone_mass_kg: {
    label: 'Bone Mass',
    icon: 'emergency',
    fmt: 'weight',
    desc: 'Estimated bone mineral content. Stable values are normal; significant drops may warrant discussion with your doctor.',
  },
  body_water_pct: {
    label: 'Body Water',
    unit: '%',
    icon: 'water_drop',
    fmt: 'decimal',
    desc: 'Total body water as a percentage of weight. Normal range is 45–65% depending on age and sex.',
  },
  lean_mass_kg: {
    label: 'Lean Mass',
    icon: 'person',
    fmt: 'weight',
    desc: 'Everything except fat — includes muscle, bone, organs, and water.',
  },
  fat_mass_kg: {
    label: 'Fat Mass',
    icon: 'scale',
    fmt: 'weight',
    desc: 'Total fat tissue weight. Tracking trends is more useful than individual readings.',
  },
  visceral_fat: {
    label: 'Visceral Fat',
    icon: 'favorite_border',
    fmt: 'decimal',
    desc: 'Fat stored around internal organs. Higher levels are linked to increased metabolic and cardiovascular risk.',
  },
  visceral_fat_index: {
    label: 'Visceral Fat Index',
    icon: 'favorite_border',
    fmt: 'decimal',
    desc: 'Indexed rating of visceral fat. Lower is better — a score under 13 is generally considered healthy.',
  },
  extracellular_water_kg: {
    label: 'Extracellular Water',
    icon: 'water_drop',
    fmt: 'weight',
    chip: 'Extracell. Water',
    desc: 'Water outside cells (blood, lymph, interstitial fluid). Elevated levels may indicate inflammation or fluid retention.',
  },
  intracellular_water_kg: {
    label: 'Intracellular Water',
    icon: 'water_drop',
    fmt: 'weight',
    chip: 'Intracell. Water',
    desc: 'Water inside cells. Reflects hydration at the cellular level — higher relative to extracellular is generally healthier.',
  },
};

/** Scores of a scale that does more than weigh. */
export const BODY_SCAN: Record<string, MetricRow> = {
  vascular_age: {
    label: 'Vascular Age',
    unit: 'yrs',
    icon: 'cardiology',
    desc: 'Estimated age of your arteries based on pulse wave velocity. Lower than your actual age indicates healthier blood vessels.',
  },
  metabolic_age: {
    label: 'Metabolic Age',
    unit: 'yrs',
    icon: 'trending_up',
    desc: "Your body's metabolic efficiency compared to age norms. Lower than your actual age means your metabolism is performing well.",
  },
  basal_metabolic_rate: {
    label: 'Basal Metabolic Rate',
    unit: 'kcal/day',
    icon: 'local_fire_department',
    fmt: 'grouped',
    desc: 'Calories your body burns at complete rest over 24 hours. Influenced by muscle mass, age, and body composition.',
  },
  nerve_health_score: {
    label: 'Nerve Health Score',
    unit: '/100',
    icon: 'neurology',
    chip: 'Nerve Health',
    desc: 'Monthly nerve health score from your Withings scale. Calculated from daily EDA readings over the month. Above 50 = Normal, below 50 = Low. Final score confirmed at month-end.',
  },
  eda_feet: {
    label: 'EDA (Daily)',
    unit: 'µS',
    icon: 'neurology',
    fmt: 'decimal',
    chip: 'EDA Score',
    desc: 'Daily electrodermal activity reading from your Withings scale. Measures sweat gland nerve conductance in your feet. These daily readings feed into the monthly Nerve Health Score.',
  },
  pulse_wave_velocity: {
    label: 'Pulse Wave Vel.',
    unit: 'm/s',
    icon: 'show_chart',
    fmt: 'decimal',
    chip: 'Pulse Wave',
    desc: 'Speed of blood pressure pulse along arteries. Lower values indicate more elastic, healthier blood vessels.',
  },
  ecg_heart_rate: {
    label: 'Heart Rate',
    unit: 'bpm',
    icon: 'ecg_heart',
    desc: 'Heart rate measured during ECG recording on your scale. More accurate than optical wrist sensors.',
  },
  ecg_afib: {
    label: 'AFib Detection',
    icon: 'ecg',
    fmt: 'afib',
    chip: 'AFib',
    desc: 'Atrial fibrillation screening from ECG recording. "Normal" means no irregular rhythm detected during this reading.',
  },
};
