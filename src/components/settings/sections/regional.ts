/*
 * Lists the formats and units in which the app shows its values: language, date and time in one
 * group, units of measurement in the other. The languages are built from `LOCALES`, so one that is
 * added there can be chosen here without a change, while the values of the other rows are written
 * out.
 */
import { LOCALES } from '@/i18n';
import type { Group, Untranslated } from '../section';

/**
 * A language goes by the label in `LOCALES` instead of a text key, and `lang` says which language
 * that label is in: code `de` becomes the option `de` with `lang: 'de'`. The cast only tells the
 * type checker that the label is meant to stay untranslated.
 */
export const regional: readonly Group[] = [
  {
    title: 'settings.regional.formats',
    rows: [
      {
        key: 'language',
        label: 'settings.regional.language',
        options: Object.fromEntries(
          LOCALES.map(({ code, label }) => [code, { label: label as Untranslated, lang: code }]),
        ),
      },
      {
        key: 'dateFormat',
        label: 'settings.regional.date_format',
        options: {
          ISO: 'calendar.patterns.ISO',
          US: 'calendar.patterns.US',
          EU: 'calendar.patterns.EU',
          natural: 'calendar.patterns.natural',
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
    title: 'settings.regional.units',
    rows: [
      {
        key: 'energyUnit',
        label: 'settings.regional.energy',
        options: { kcal: 'settings.regional.kcal', kJ: 'settings.regional.kilojoules' },
      },
      {
        key: 'weightUnit',
        label: 'settings.regional.weight',
        options: {
          kg: 'names.units.kg',
          lb: 'settings.regional.pounds',
          st: 'settings.regional.stones',
        },
      },
      {
        key: 'heightUnit',
        label: 'settings.regional.height',
        options: { cm: 'names.units.cm', ft: 'settings.regional.feet_and_inches' },
      },
      {
        key: 'lengthUnit',
        label: 'settings.regional.circumference',
        options: { in: 'settings.regional.inches', cm: 'names.units.cm' },
      },
      {
        key: 'distUnit',
        label: 'settings.regional.distance',
        options: { km: 'names.units.km', mi: 'settings.regional.miles' },
      },
      { key: 'tempUnit', label: 'settings.regional.temperature', options: { F: '°F', C: '°C' } },
    ],
  },
];
