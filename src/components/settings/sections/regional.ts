import { LOCALES } from '@/i18n';
import type { Group, Text } from '../section';

export const regional: readonly Group[] = [
  {
    title: 'Language & Formats',
    intro: 'Interface language and how dates and times are shown.',
    rows: [
      {
        key: 'language',
        label: 'settings.regional.language',
        options: Object.fromEntries(LOCALES.map(({ code, label }) => [code, label as Text])),
      },
      {
        key: 'dateFormat',
        label: 'settings.regional.date_format',
        options: {
          ISO: 'YYYY-MM-DD',
          US: 'MM/DD/YYYY',
          EU: 'DD/MM/YYYY',
          natural: 'D MMM YYYY',
        },
      },
      {
        key: 'timeFormat',
        label: 'settings.regional.time_format',
        options: { '12h': 'settings.regional.time_12h', '24h': 'settings.regional.time_24h' },
      },
    ],
  },
  {
    title: 'Units',
    intro: 'Unit choices apply everywhere the value shows.',
    rows: [
      {
        key: 'energyUnit',
        label: 'settings.regional.energy',
        options: { kcal: 'Calories (kcal)', kJ: 'Kilojoules (kJ)' },
      },
      {
        key: 'weightUnit',
        label: 'settings.regional.weight',
        options: { kg: 'kg', lb: 'lbs', st: 'st' },
      },
      {
        key: 'heightUnit',
        label: 'settings.regional.height',
        options: { cm: 'cm', ft: 'ft / in' },
      },
      {
        key: 'lengthUnit',
        label: 'settings.regional.circumference',
        options: { in: 'in', cm: 'cm' },
      },
      { key: 'distUnit', label: 'settings.regional.distance', options: { km: 'km', mi: 'mi' } },
      { key: 'tempUnit', label: 'settings.regional.temperature', options: { F: '°F', C: '°C' } },
    ],
  },
];
