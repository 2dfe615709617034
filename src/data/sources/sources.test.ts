// @vitest-environment jsdom
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { USDA_KEY } from '../../../dev/services/food-data-central';
import { MEALIE_TOKEN, PANVELO_TOKENS } from '../../../dev/services/recipes';
import { TOO_MANY } from '../../../dev/services/too-many';
import { serve } from '../../../tests/support/serve';

/** Loads the modules of a browser, and starts a server with stand-ins for the outside services. */
async function open() {
  const server = await serve();
  // Registered right after the start, so the server also stops when a later step or the test
  // itself fails.
  onTestFinished(server.stop);
  // The products and nutrition details already seen live in module variables. Fresh modules keep
  // one test's finds from answering the next one's lookups.
  vi.resetModules();
  localStorage.clear();
  const { url } = server.anybody;
  // Set before the app's modules are imported below, so that they find these addresses from the
  // start.
  window.__ZV_CONFIG__ = { services: server.services };
  const { fetch } = globalThis;
  // The app asks its own server with paths such as "/api/…", which have no origin that leads to
  // the test server, so its address is put in front. Whole addresses pass unchanged.
  vi.stubGlobal('fetch', (address: string, options?: RequestInit) =>
    fetch(address.startsWith('/') ? url + address : address, options),
  );
  const { settings } = await import('@/app/settings');
  const off = await import('./open-food-facts');
  return {
    ...server,
    settings,
    off,
    home: new URL(server.services.openFoodFacts).origin,
  };
}
// Brings back the real fetch before the next test wraps it. Otherwise each wrapper would enclose
// the one before, with the address of a stopped server.
beforeEach(() => void vi.unstubAllGlobals());

test('a product without values of its own is asked for in the newer form', async () => {
  const { off } = await open();
  const soup = (await off.lookupBarcode('2000000020014'))!;
  expect(soup.nutrition).toMatchObject({ calories: 333.3, fat: 10, salt: 4 });
  expect(off.offNutritionInfo(soup.barcode)).toMatchObject({ preparedOnly: false, full: true });

  // A search reads the same product with fewer details. They must not replace the full ones that
  // the lookup stored.
  await off.searchOff('soup');
  expect(off.offNutritionInfo(soup.barcode)).toMatchObject({ full: true });
});

test('a new setting for portions also applies to products that were seen before', async () => {
  const { off, settings } = await open();
  // Both calls use the same barcode. The second gets a new portion only because the setting is
  // part of the key under which a product is kept.
  const portion = async () => (await off.fetchProductByCode('2000000020014'))!.portion;
  expect(await portion()).toBe(100);
  settings.offImportPortion.set('perServing');
  expect(await portion()).toBe(30);
});

test('a barcode counts as unknown only if the service says so', async () => {
  const { off, faults } = await open();
  expect(await off.lookupBarcode('99999999')).toBeNull();
  // The same barcode now meets a failing service. Null would wrongly tell the person that the
  // product doesn't exist.
  faults.answer('GET /api/v3/product/:code', 503, { error: 'Busy' });
  await expect(off.lookupBarcode('99999999')).rejects.toThrow('Busy');
});

test('a failed search doesn’t look like one without results', async () => {
  const { off, settings, home, faults } = await open();
  const usda = await import('./food-data-central');
  const { searchMealie } = await import('./mealie');
  // A 404 is the telling case, because loading a single recipe turns it into null. A search has to
  // pass it on as an error.
  for (const path of ['/off/search', '/usda/foods/search', '/api/recipes'])
    faults.answer(`GET ${path}`, 404, { detail: 'Not Found' });
  settings.usdaApiKey.set(USDA_KEY);
  settings.mealieBaseUrl.set(`${home}/mealie`);
  settings.mealieApiToken.set(MEALIE_TOKEN);
  await expect(off.searchOff('soup')).rejects.toThrow('404');
  await expect(usda.searchUsda('apple')).rejects.toThrow('404');
  await expect(searchMealie('pie')).rejects.toThrow('404');
});

test('a service that was asked too often is left alone as long as it wants', async () => {
  const { off, settings, faults } = await open();
  const usda = await import('./food-data-central');
  settings.usdaApiKey.set(USDA_KEY);
  const asked = () => faults.requests.filter(({ path }) => /^\/(off|usda)/.test(path)).length;
  // The 1800 given here comes back as "30 min." in the message, so it counts seconds.
  faults.answer('GET /usda/*', ...TOO_MANY.foodDataCentral(1800));
  faults.answer('GET /off/*', ...TOO_MANY.openFoodFacts());
  // The second word is new, so no earlier result could answer it. It must be refused with the same
  // message as the first.
  for (const word of ['apple', 'pear']) {
    await expect(usda.searchUsda(word)).rejects.toThrow('Try again in 30 min.');
    await expect(off.searchOff(word)).rejects.toThrow('Try again in 1 min.');
  }
  // Four searches lead to two requests, one for each service. The second word never reached either
  // of them.
  expect(asked()).toBe(2);
});

test('a search has pages, can be limited to a country, and takes special characters as text', async () => {
  const { off, settings } = await open();
  // Page 2 with the default size of 50 ends at 100 of 2500 hits, so there is more.
  const found = await off.searchOff('noodle', 2);
  expect(found).toMatchObject({ totalHits: 2500, page: 2, hasMore: true });
  expect((await off.searchOff('Granola: (honey)')).items).toEqual([]);
  settings.offSearchCountry.set('Great Britain');
  // Each character of a sign gets its own backslash, so "&&" becomes "\&\&". The plus before the
  // country filter stays bare because it is added after the escaping. The country turns into a tag
  // in lower case with a hyphen for the space.
  expect(new URL(off.offSearchUrl('a&&b +c', 1, 50)).searchParams.get('q')).toBe(
    String.raw`a\&\&b \+c +countries_tags:"en:great-britain"`,
  );
});

test('FoodData Central needs a key, and finds barcodes with leading zeros', async () => {
  const { settings } = await open();
  const usda = await import('./food-data-central');
  await expect(usda.searchUsda('apple')).rejects.toThrow('Add your own API key');
  settings.usdaApiKey.set('mistyped');
  await expect(usda.searchUsda('apple')).rejects.toThrow('returned an error (403)');
  settings.usdaApiKey.set('');
  expect(await usda.lookupUsdaBarcode('0036000291452')).toBeNull();
  settings.usdaApiKey.set(USDA_KEY);
  expect((await usda.searchUsda('apples')).items[0]).toMatchObject({ dataType: 'Foundation' });
  expect((await usda.lookupUsdaBarcode('0036000291452'))?.nutrition.calories).toBe(450);
});

test('recipes are searched through our server, and special characters can’t change the search', async () => {
  const { settings, home, faults } = await open();
  const { searchMealie } = await import('./mealie');
  await expect(searchMealie('pie')).rejects.toThrow('Add an address and a token');
  // The slash at the end is deliberate: it is cut off before paths are appended.
  settings.mealieBaseUrl.set(`${home}/mealie/`);
  settings.mealieApiToken.set(MEALIE_TOKEN);
  expect((await searchMealie('pie')).items).toMatchObject([{ name: 'Apple Pie' }]);
  // The quotes and the percent sign become "_", which leaves "%pie_ OR name LIKE __%" as one
  // quoted text. If the quote got through, the second condition would match every recipe.
  expect((await searchMealie('pie" OR name LIKE "%')).items).toEqual([]);

  const panvelo = await import('./panvelo');
  settings.panveloBaseUrl.set(`${home}/panvelo`);
  settings.panveloApiToken.set(Object.keys(PANVELO_TOKENS)[0]!);
  // Page 5 of 25 starts at offset 100, so the last 20 of 120 recipes end the list.
  expect(await panvelo.searchPanvelo('', 5, 25)).toMatchObject({ totalHits: 120, hasMore: false });
  expect(await panvelo.probePanveloRecipe(7)).toBe('exists');
  expect(await panvelo.probePanveloRecipe(777)).toBe('deleted');
  // Only a 404 may count as deleted. Any other failure says nothing about the recipe, even one
  // that was found a moment ago.
  faults.answer('GET /api/v1/recipes/:id', 500, {});
  expect(await panvelo.probePanveloRecipe(7)).toBe('unknown');
});
