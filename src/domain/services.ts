/** The outside services that the app asks, by their addresses. */
export const SERVICES = {
  openFoodFacts: 'https://world.openfoodfacts.org',
  openFoodFactsSearch: 'https://search.openfoodfacts.org',
  openFoodFactsImages: 'https://images.openfoodfacts.org',
  foodDataCentral: 'https://api.nal.usda.gov/fdc/v1',
  /** Tiles of the map; wants its credit beside them, and to know who asks. */
  openStreetMap: 'https://tile.openstreetmap.org',
  anthropic: 'https://api.anthropic.com',
  openAi: 'https://api.openai.com',
  gemini: 'https://generativelanguage.googleapis.com',
  /** People register an app of their own there; then this server may ask for their readings. */
  withingsDashboard: 'https://developer.withings.com/dashboard',
  withingsAccounts: 'https://account.withings.com',
  withings: 'https://wbsapi.withings.net',
  /** The same for Fitbit, whose readings Google has. */
  googleConsole: 'https://console.cloud.google.com',
  googleAccounts: 'https://accounts.google.com',
  googleTokens: 'https://oauth2.googleapis.com',
  googleHealth: 'https://health.googleapis.com/v4',
  /** Of this program: those of the repository that `package.json` names, so none by default. */
  releases: '',
};
export type Services = typeof SERVICES;
