/** The outside services that the app uses, with their addresses. */
export const SERVICES = {
  openFoodFacts: 'https://world.openfoodfacts.org',
  openFoodFactsSearch: 'https://search.openfoodfacts.org',
  openFoodFactsImages: 'https://images.openfoodfacts.org',
  foodDataCentral: 'https://api.nal.usda.gov/fdc/v1',
  /** Map tiles. The service requires a credit beside the map, and wants to know which app asks. */
  openStreetMap: 'https://tile.openstreetmap.org',
  anthropic: 'https://api.anthropic.com',
  openAi: 'https://api.openai.com',
  gemini: 'https://generativelanguage.googleapis.com',
  /** Where people register an app of their own, so that this server may read their measurements. */
  withingsDashboard: 'https://developer.withings.com/dashboard',
  withingsAccounts: 'https://account.withings.com',
  withings: 'https://wbsapi.withings.net',
  /** Where people register an app for Fitbit, whose measurements are at Google. */
  googleConsole: 'https://console.cloud.google.com',
  googleAccounts: 'https://accounts.google.com',
  googleTokens: 'https://oauth2.googleapis.com',
  googleHealth: 'https://health.googleapis.com/v4',
  /**
   * The releases of this program. The address comes from the repository in `package.json`, so by
   * default there is none.
   */
  releases: '',
};
export type Services = typeof SERVICES;
