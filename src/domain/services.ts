/** The outside services that the app asks, by their addresses. */
export const SERVICES = {
  openFoodFacts: 'https://world.openfoodfacts.org',
  openFoodFactsSearch: 'https://search.openfoodfacts.org',
  foodDataCentral: 'https://api.nal.usda.gov/fdc/v1',
};
export type Services = typeof SERVICES;
