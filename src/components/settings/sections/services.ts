/*
 * Declares the settings of the outside services from which foods, recipes or a pantry can come,
 * one group for each. The groups share a pattern: a switch turns the service on, and the rows for
 * its details appear only then. Accounts, keys and addresses are left to components of their own,
 * which the rows load when needed. The search and the upload of the first service share one list
 * of countries, and each puts a value of its own before it, `World` or `Auto`.
 */
import type { Condition, Group } from '../section';

/**
 * The keys are the values that the setting can take. An option holds only a language code and no
 * text key, so the name has to be worked out from the code wherever the options are shown.
 */
const LANGUAGES = {
  en: { language: 'en' },
  fr: { language: 'fr' },
  de: { language: 'de' },
  es: { language: 'es' },
  it: { language: 'it' },
  pt: { language: 'pt' },
  nl: { language: 'nl' },
  pl: { language: 'pl' },
  ru: { language: 'ru' },
  ja: { language: 'ja' },
  zh: { language: 'zh' },
  ar: { language: 'ar' },
  ko: { language: 'ko' },
} as const;

/** The keys are the names under which countries are stored and sent. */
const COUNTRIES = {
  Argentina: { region: 'AR' },
  Australia: { region: 'AU' },
  Austria: { region: 'AT' },
  Belgium: { region: 'BE' },
  Brazil: { region: 'BR' },
  Canada: { region: 'CA' },
  Chile: { region: 'CL' },
  China: { region: 'CN' },
  Denmark: { region: 'DK' },
  Finland: { region: 'FI' },
  France: { region: 'FR' },
  Germany: { region: 'DE' },
  India: { region: 'IN' },
  Ireland: { region: 'IE' },
  Italy: { region: 'IT' },
  Japan: { region: 'JP' },
  Mexico: { region: 'MX' },
  Netherlands: { region: 'NL' },
  'New Zealand': { region: 'NZ' },
  Norway: { region: 'NO' },
  Poland: { region: 'PL' },
  Portugal: { region: 'PT' },
  Singapore: { region: 'SG' },
  'South Africa': { region: 'ZA' },
  'South Korea': { region: 'KR' },
  Spain: { region: 'ES' },
  Sweden: { region: 'SE' },
  Switzerland: { region: 'CH' },
  'United Kingdom': { region: 'GB' },
  'United States': { region: 'US' },
} as const;

/**
 * Keeps the details of the first service out of sight while its switch is off. The stored values
 * aren't touched by this, as a condition only decides what is shown.
 */
const isOn: Condition = ({ settings }) => settings.offEnabled;

/** The outside sources of foods. */
export const services: readonly Group[] = [
  {
    title: 'settings.connected_services.off.header',
    rows: [
      {
        load: () => import('../services/OffMirror.svelte'),
        names: ['settings.connected_services.off.auto_refresh'],
        // Depends on a lock and not on `offEnabled`, so this row can appear above the switch even
        // while the service is off.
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
        options: { World: 'settings.connected_services.off.world', ...COUNTRIES },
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
        // The component holds both fields, so both names are given here; the row itself has no
        // `label` that could stand for them.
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
    title: 'wizard.integrations_cards.usda',
    rows: [
      {
        key: 'usdaEnabled',
        label: 'settings_integrations.enable_usda',
      },
      {
        load: () => import('../services/Usda.svelte'),
        names: ['settings_kivo.labels.api_key'],
        // The key is asked for only once the service is on. The same switch also decides whether
        // USDA can be picked as the default source of foods.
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
      },
      {
        load: () => import('../services/Mealie.svelte'),
        names: ['settings_integrations.base_url', 'wizard_deep.mealie_token_ph'],
        // Tied to the switch above in the same way, and this switch too governs an option of the
        // default source.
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
        names: ['settings_integrations.import_recipes', 'settings_integrations.import_pantry'],
        // The imports of recipes and pantry are out of reach until the switch above is on.
        when: ({ settings }) => settings.panveloEnabled,
      },
    ],
  },
];
