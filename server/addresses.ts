import type { Services } from '@/domain/services';

/** Returns the addresses of all outside services if one server stands in for them. */
export const addressesAt = (url: string): Services => ({
  openFoodFacts: `${url}/off`,
  openFoodFactsSearch: `${url}/off`,
  openFoodFactsImages: `${url}/off/images`,
  foodDataCentral: `${url}/usda`,
  openStreetMap: `${url}/tiles`,
  anthropic: `${url}/anthropic`,
  openAi: `${url}/openai`,
  gemini: `${url}/gemini`,
  withingsDashboard: `${url}/withings/dashboard`,
  withingsAccounts: `${url}/withings`,
  withings: `${url}/withings`,
  googleConsole: `${url}/google/console`,
  googleAccounts: `${url}/google`,
  googleTokens: `${url}/google`,
  googleHealth: `${url}/google/v4`,
  releases: `${url}/github/repos/zelvora/client/releases`,
});
