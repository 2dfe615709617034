/*
 * Answers food searches from a fixed list, in the shape of FoodData Central's results. Branded
 * foods are derived from the shared product rows, and some written by hand are put before them. A
 * search checks the key and the page, filters both lists together and cuts one page out of the
 * matches.
 */
import { Hono } from 'hono';
import { productRows } from './products';

/** The key that this stand-in takes. */
export const USDA_KEY = 'usda-key';

const nutrient = (nutrientId: number, unitName: string, value: number) => ({
  nutrientId,
  unitName,
  value,
});

/** All values are per 100 g or ml, whatever the serving size says. */
const branded = productRows.map((row, place) => {
  // The values are read by position, so the product rows must keep this order.
  const [kcal, fat, saturated, carbohydrates, sugars, fiber, proteins, salt] = row.values;
  // `fdcId` follows the place of the row, so reordering the rows changes the ids. Salt is
  // converted to an amount in milligrams: a value of 1.2 becomes 480.
  return {
    fdcId: 2_000_000 + place,
    description: row.name.toUpperCase(),
    dataType: 'Branded',
    gtinUpc: row.code.replace(/^0+/, ''),
    brandOwner: row.brand,
    servingSize: row.servingSize,
    servingSizeUnit: row.per === '100ml' ? 'ml' : 'g',
    foodNutrients: [
      nutrient(1008, 'KCAL', kcal),
      nutrient(1004, 'G', fat),
      nutrient(1258, 'G', saturated),
      nutrient(1005, 'G', carbohydrates),
      nutrient(2000, 'G', sugars),
      nutrient(1079, 'G', fiber),
      nutrient(1003, 'G', proteins),
      nutrient(1093, 'MG', salt * 400),
    ],
  };
});

/**
 * These foods don't all have the same fields. Some lack nutrient 1008, one gives its energy in
 * kilojoules only, and just the branded one has a barcode and a serving size.
 */
const unbranded = [
  {
    fdcId: 1_750_340,
    description: 'Apples, fuji, with skin, raw',
    dataType: 'Foundation',
    // The energy of this food is calculated in two ways, and neither is called "energy".
    foodNutrients: [
      nutrient(2047, 'KCAL', 64.7),
      nutrient(2048, 'KCAL', 58.2),
      nutrient(1005, 'G', 15.7),
      nutrient(1079, 'G', 2.1),
      nutrient(2000, 'G', 12.2),
      nutrient(1003, 'G', 0.148),
    ],
  },
  {
    fdcId: 171_688,
    description: 'Apples, raw, with skin',
    dataType: 'SR Legacy',
    foodNutrients: [
      nutrient(1008, 'KCAL', 52),
      nutrient(1005, 'G', 13.8),
      nutrient(1079, 'G', 2.4),
    ],
  },
  {
    fdcId: 321_358,
    description: 'Oatmeal, kilojoules only',
    dataType: 'Survey (FNDDS)',
    foodNutrients: [nutrient(1062, 'kJ', 1046), nutrient(1003, 'G', 12)],
  },
  {
    fdcId: 2_100_001,
    description: 'GRANOLA, OATS & HONEY',
    dataType: 'Branded',
    gtinUpc: '036000291452',
    brandOwner: 'Morrow Mills',
    servingSize: 30,
    servingSizeUnit: 'g',
    foodNutrients: [nutrient(1008, 'KCAL', 450), nutrient(1005, 'G', 60), nutrient(1079, 'G', 8)],
  },
];

/** The search of FoodData Central, as its documentation describes it. */
export const foodDataCentral = () =>
  new Hono().get('/foods/search', (c) => {
    const { query = '', pageSize = '50', pageNumber = '1', api_key, dataType } = c.req.query();
    if (api_key !== USDA_KEY)
      return c.json(
        { error: { code: 'API_KEY_INVALID', message: 'An invalid api_key was supplied.' } },
        403,
      );
    if (Number(pageSize) > 200 || Number(pageNumber) < 1)
      return c.json({ error: { code: 'BAD_REQUEST', message: 'Invalid page.' } }, 400);
    // Splitting on white space and dropping empty parts means that a blank query has no words, and
    // so finds nothing.
    const words = query.toLowerCase().split(/\s+/).filter(Boolean);
    const found = [...unbranded, ...branded].filter((food) => {
      const text = `${food.description} ${'gtinUpc' in food ? `${food.gtinUpc} ${food.brandOwner}` : ''}`;
      const isWanted = !dataType || dataType.split(',').includes(food.dataType);
      // One matching word is enough. Leading zeros are dropped from each word, as they are from
      // the branded barcodes above, so a padded barcode still finds its food.
      return isWanted && words.some((word) => text.toLowerCase().includes(word.replace(/^0+/, '')));
    });
    const [size, page] = [Number(pageSize), Number(pageNumber)];
    // Pages count from 1: with a size of 50, page 2 holds the matches at places 50 to 99. A page
    // after the last one is an empty list, while `totalHits` still counts all matches.
    return c.json({
      totalHits: found.length,
      currentPage: page,
      totalPages: Math.ceil(found.length / size),
      foods: found.slice((page - 1) * size, page * size),
    });
  });
