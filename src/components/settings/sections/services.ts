import type { Condition, Group } from '../section';

const LANGUAGES = {
  en: 'English',
  fr: 'French',
  de: 'German',
  es: 'Spanish',
  it: 'Italian',
  pt: 'Portuguese',
  nl: 'Dutch',
  pl: 'Polish',
  ru: 'Russian',
  ja: 'Japanese',
  zh: 'Chinese',
  ar: 'Arabic',
  ko: 'Korean',
} as const;

const NAMES = [
  'Argentina',
  'Australia',
  'Austria',
  'Belgium',
  'Brazil',
  'Canada',
  'Chile',
  'China',
  'Denmark',
  'Finland',
  'France',
  'Germany',
  'India',
  'Ireland',
  'Italy',
  'Japan',
  'Mexico',
  'Netherlands',
  'New Zealand',
  'Norway',
  'Poland',
  'Portugal',
  'Singapore',
  'South Africa',
  'South Korea',
  'Spain',
  'Sweden',
  'Switzerland',
  'United Kingdom',
  'United States',
] as const;
type Named<Name extends string> = { [One in Name]: One };
const COUNTRIES = Object.fromEntries(NAMES.map((name) => [name, name])) as Named<
  (typeof NAMES)[number]
>;

const isOn: Condition = ({ settings }) => settings.offEnabled;

/** Where foods are looked for besides the person's own. */
export const services: readonly Group[] = [
  {
    title: 'settings.connected_services.off.header',
    rows: [
      {
        load: () => import('../services/OffMirror.svelte'),
        names: ['settings.connected_services.off.auto_refresh'],
        when: ({ locks }) => locks.off_local,
      },
      { key: 'offEnabled', label: 'settings.connected_services.off.enable' },
      {
        key: 'offSearchLanguage',
        label: 'settings.connected_services.off.search_language',
        options: LANGUAGES,
        when: isOn,
      },
      {
        key: 'offSearchCountry',
        label: 'settings.connected_services.off.search_country',
        options: { World: 'World', ...COUNTRIES },
        when: isOn,
      },
      {
        key: 'offUploadCountry',
        label: 'settings.connected_services.off.upload_country',
        options: { Auto: 'settings.connected_services.off.upload_country_auto', ...COUNTRIES },
        when: isOn,
      },
      {
        key: 'offImportPortion',
        label: 'settings.connected_services.off.import_portion',
        options: {
          per100g: 'settings.connected_services.off.import_portion_100g',
          perServing: 'settings.connected_services.off.import_portion_serving',
        },
        when: isOn,
      },
      {
        load: () => import('../services/OffAccount.svelte'),
        names: [
          'settings.connected_services.off.account_username',
          'settings.connected_services.off.account_password',
        ],
        when: isOn,
      },
    ],
  },
  {
    title: 'USDA FoodData Central',
    rows: [
      {
        key: 'usdaEnabled',
        label: 'settings_integrations.enable_usda',
        detail: 'Search the USDA nutrition database when adding foods.',
      },
      {
        load: () => import('../services/Usda.svelte'),
        names: ['API Key'],
        when: ({ settings }) => settings.usdaEnabled,
      },
    ],
  },
  {
    title: 'settings_integrations.mealie_section',
    rows: [
      {
        key: 'mealieEnabled',
        label: 'settings_integrations.enable_mealie',
        detail: 'Import recipes from your self-hosted Mealie instance',
      },
      {
        load: () => import('../services/Mealie.svelte'),
        names: ['settings_integrations.base_url', 'API Token'],
        when: ({ settings }) => settings.mealieEnabled,
      },
    ],
  },
  {
    title: 'settings_integrations.panvelo_section',
    rows: [
      {
        key: 'panveloEnabled',
        label: 'settings_integrations.enable_panvelo',
        detail: 'settings_integrations.panvelo_desc',
      },
      {
        load: () => import('../services/Panvelo.svelte'),
        names: ['Import All Recipes', 'Import Pantry Items'],
        when: ({ settings }) => settings.panveloEnabled,
      },
    ],
  },
];
