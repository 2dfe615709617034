/*
 * Answers product lookups, searches and two kinds of uploads from a map in memory, and draws the
 * product pictures itself. Each call of `openFoodFacts` fills a new map, first from the rows of
 * the product table and then from the hand-written records, and search hits come in that order.
 * Saving a product writes to the same map, so later lookups and searches see it. The image URLs
 * contain `/off`, which the route `/images/:file` doesn't, so they resolve when the app is mounted
 * under that path.
 */
import { Hono } from 'hono';
import sharp from 'sharp';
import { productRows, type ProductRow } from './products';

export type Product = Record<string, unknown> & { code: string };

/**
 * Kilojoules per kilocalorie: 64 kcal become about 267.8 kJ.
 */
const ENERGY = 4.184;
/** Enough hits for a list of several pages. */
const MANY = 2500;

const nutriments = (row: ProductRow) => {
  // The order must be that of the numbers in the table, because nothing but the position tells
  // them apart.
  const [kcal, fat, saturated, carbohydrates, sugars, fiber, proteins, salt] = row.values;
  // Rows hold salt, from which sodium follows by weight: 1.9 g of salt give 0.76 g of sodium.
  const values = { fat, carbohydrates, sugars, fiber, proteins, salt, sodium: salt / 2.5 };
  const all = { ...values, 'saturated-fat': saturated, 'energy-kcal': kcal, energy: kcal * ENERGY };
  // Drinks get the same suffix although their values are per 100 ml. There `nutrition_data_per`
  // tells the difference.
  return Object.fromEntries(Object.entries(all).map(([key, value]) => [`${key}_100g`, value]));
};

const countries = new Intl.DisplayNames('en', { type: 'region' });
/** Returns the tag of a country: "en:germany" for "de". */
const countryTag = (code: string) =>
  `en:${countries.of(code.toUpperCase())!.toLowerCase().replaceAll(' ', '-')}`;

const shown = (row: ProductRow): Product => ({
  code: row.code,
  product_name: row.name,
  product_name_en: row.name,
  lang: 'en',
  brands: row.brand,
  categories: row.category,
  countries_tags: [countryTag(row.country)],
  origins_tags: [countryTag(row.country)],
  serving_size: row.serving,
  serving_quantity: row.servingSize,
  serving_quantity_unit: row.per === '100ml' ? 'ml' : 'g',
  nutriscore_grade: row.nutriscore,
  nova_group: row.nova,
  completeness: 0.9,
  nutrition_data_per: row.per,
  nutriments: nutriments(row),
});

/**
 * Records that are harder to read than the rows: values only for the prepared food, none at all,
 * energy only in kJ (836 is about 200 kcal), numbers as text, or a name only in French. The last
 * has a code with leading zeros, which `find` reaches from `36000291452` by padding.
 */
const awkward: Product[] = [
  {
    code: '2000000020014',
    product_name: 'Leek Soup Powder',
    brands: 'Suppenkasper',
    serving_size: '30 g',
    serving_quantity: 30,
    nutriments: { 'energy-kcal_prepared_100g': 41, fat_prepared_100g: 1.2 },
    // Only the newest fields of the record have the values of the powder itself.
    nutrition: {
      input_sets: [
        {
          preparation: 'as_sold',
          source: 'packaging',
          per: 'serving',
          per_quantity: 30,
          per_unit: 'g',
          nutrients: {
            'energy-kcal': { value: 100, unit: 'kcal' },
            fat: { value: 3, unit: 'g' },
            sodium: { value: 480, unit: 'mg' },
          },
        },
      ],
    },
  },
  {
    code: '2000000020021',
    product_name: 'Mushroom Soup Powder',
    brands: 'Suppenkasper',
    nutrition_data_prepared_per: '100ml',
    nutriments: {
      'energy-kcal_prepared_100g': 38,
      fat_prepared_100g: 1.4,
      salt_prepared_100g: 0.8,
    },
  },
  { code: '2000000020038', product_name: 'Mystery Spice', brands: 'Gewürzkontor', nutriments: {} },
  {
    code: '2000000020045',
    product_name: 'Rye Crackers',
    brands: 'Fjellmark',
    nutriments: { energy_100g: 836, 'energy-kcal_modifier': '~', proteins_100g: 9 },
  },
  {
    code: '2000000020052',
    product_name: 'Coconut Water',
    brands: 'Sol de Mar',
    nutrition_data_per: '100ml',
    nutriments: { 'energy-kcal_100g': '19', carbohydrates_100g: '4.2', sugars_100g: '3.9' },
  },
  {
    code: '2000000020069',
    product_name: '',
    product_name_fr: 'Compote de pommes',
    lang: 'fr',
    brands: 'Verger Bleu',
    nutriments: { 'energy-kcal_100g': 52, carbohydrates_100g: 12, sugars_100g: 11 },
  },
  {
    code: '0036000291452',
    product_name: 'Maple Syrup',
    brands: 'Red Barn',
    nutriments: { 'energy-kcal_100g': 260, carbohydrates_100g: 67, sugars_100g: 60 },
  },
];

/**
 * Place 31 gets the code 2100000000031, the name "Instant Noodle No. 32" and 431 kcal. These hits
 * are not in the map, so a lookup of such a code fails unless somebody has saved it.
 */
const noodle = (place: number): Product => ({
  code: `21${String(place).padStart(11, '0')}`,
  product_name: `Instant Noodle No. ${place + 1}`,
  brands: 'Golden Paddy',
  completeness: 0.4,
  nutriments: { 'energy-kcal_100g': 430 + (place % 30), fat_100g: 17, carbohydrates_100g: 60 },
});

const textOf = ({ product_name, product_name_fr, brands }: Product) =>
  [product_name, product_name_fr, brands].join(' ').toLowerCase();

/** Draws a packet in a colour that depends on its barcode. */
const picture = (code: string) => {
  // The factor spreads neighbouring codes over the colour circle: 2000000010014 gives 178 and
  // 2000000010021 gives 147.
  const hue = (Number(code) * 47) % 360;
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="400" height="400">
    <rect width="400" height="400" fill="white"/>
    <rect x="90" y="50" width="220" height="300" rx="18" fill="hsl(${hue},55%,60%)"/>
    <rect x="90" y="120" width="220" height="80" fill="hsl(${(hue + 150) % 360},45%,88%)"/>
    <circle cx="200" cy="270" r="42" fill="hsl(${(hue + 30) % 360},65%,45%)"/></svg>`;
  return sharp(Buffer.from(svg)).jpeg().toBuffer();
};

/** The account that may add products. */
export const CONTRIBUTOR = { user_id: 'cook', password: 'kitchen' };

/** The product server and the search of Open Food Facts, as their documentation describes them. */
export function openFoodFacts() {
  const products = new Map<string, Product>();
  for (const row of productRows) products.set(row.code, shown(row));
  for (const product of awkward) products.set(product.code, product);

  /** Finds a product. Codes are padded to 13 digits, as the service does it. */
  const find = (code: string) => products.get(code) ?? products.get(code.padStart(13, '0'));
  // The product is spread last, so image fields of its own would win over the drawn picture.
  const complete = (product: Product, origin: string): Product => {
    const url = `${origin}/off/images/${product.code}.jpg`;
    return { image_front_url: url, image_front_small_url: url, ...product };
  };
  const mayWrite = ({ user_id, password }: Record<string, unknown>) =>
    user_id === CONTRIBUTOR.user_id && password === CONTRIBUTOR.password;

  return new Hono()
    .get('/images/:file', async (c) =>
      c.body(new Uint8Array(await picture(c.req.param('file').replace(/\D/g, ''))), 200, {
        'Content-Type': 'image/jpeg',
        'Access-Control-Allow-Origin': '*',
      }),
    )
    .get('/api/:version/product/:code', (c) => {
      const code = c.req.param('code');
      const product = find(code);
      if (!product)
        return c.json({ code, status: 'failure', result: { id: 'product_not_found' } }, 404);
      // `nutrition` comes only when it is the one field asked for, and then alone. A record
      // without it gives an empty product in that case.
      const { nutrition, ...rest } = complete(product, new URL(c.req.url).origin);
      const fields = c.req.query('fields') === 'nutrition' ? { nutrition } : rest;
      return c.json({ code, status: 'success', result: { id: 'product_found' }, product: fields });
    })
    .get('/search', (c) => {
      const { q = '', page = '1', page_size = '50' } = c.req.query();
      if (Number(page_size) > 100 || Number(page) < 1)
        return c.json({ detail: 'Input should be less than or equal to 100' }, 422);
      // A query like `skyr +countries_tags:"en:germany"` splits into the words and the quoted tag.
      // Without a filter the country stays undefined.
      const [words = '', country] = q.split(/ \+countries_tags:/);
      const wanted = words.replaceAll('\\', '').toLowerCase().trim();
      // Only this exact word gets the long list: 2500 hits fill 50 pages of the default size.
      const all =
        wanted === 'noodle' ? Array.from({ length: MANY }, (_, place) => noodle(place)) : [];
      const found = [...products.values()].filter((product) => {
        // Records without `countries_tags` drop out as soon as a country is asked for.
        const isThere =
          !country || (product.countries_tags as string[])?.includes(country.replaceAll('"', ''));
        // All words must occur in the names or the brand, in any order and also inside longer
        // words: `nord sky` finds the Skyr Natural of Nordhof. An empty search matches everything,
        // as every text includes the empty one.
        return isThere && wanted.split(/\s+/).every((word) => textOf(product).includes(word));
      });
      const hits = [...found, ...all];
      const [at, size] = [Number(page), Number(page_size)];
      const origin = new URL(c.req.url).origin;
      // Page 2 with size 50 takes the places 50 to 99, and a page past the end is empty while
      // `count` stays. Brands are an array here but a text in lookups. The score starts again at
      // 20 on each page.
      return c.json({
        hits: hits.slice((at - 1) * size, at * size).map(({ nutrition: _, ...hit }, place) => ({
          ...complete(hit as Product, origin),
          brands: String(hit.brands ?? '').split(','),
          _score: 20 - place / 10,
        })),
        page: at,
        page_size: size,
        page_count: Math.ceil(hits.length / size),
        count: hits.length,
        is_count_exact: true,
        took: 3,
        timed_out: false,
      });
    })
    .post('/cgi/product_jqm2.pl', async (c) => {
      const form = (await c.req.parseBody()) as Record<string, string>;
      // A refusal keeps the HTTP status 200, so clients have to read `status` in the body.
      if (!mayWrite(form))
        return c.json({ status: 0, status_verbose: 'incorrect user name or password' });
      const code = form.code!;
      const suffix = form.nutrition_data_per === 'serving' ? '_serving' : '_100g';
      // The field `nutriment_fat` with `3.5` becomes `fat_100g: 3.5`, or `fat_serving: 3.5` if the
      // form is per serving.
      const values = Object.entries(form).flatMap(([key, value]) =>
        key.startsWith('nutriment_')
          ? [[key.slice('nutriment_'.length) + suffix, Number(value)]]
          : [],
      );
      const name = Object.entries(form).find(([key]) => key.startsWith('product_name_'))?.[1];
      // The old record comes first, so fields that are not listed here, such as `countries_tags`,
      // survive. The nutriments are replaced as a whole and not merged with the old ones.
      products.set(code, {
        ...find(code),
        code,
        product_name: name,
        brands: form.brands ?? '',
        nutrition_data_per: form.nutrition_data_per,
        nutriments: Object.fromEntries(values),
      });
      return c.json({ status: 1, status_verbose: 'fields saved' });
    })
    .post('/cgi/product_image_upload.pl', async (c) => {
      const form = (await c.req.parseBody()) as Record<string, string | File>;
      if (!mayWrite(form)) return c.json({ status: 'status not ok', error: 'no permission' });
      // The file only has to have content. It is not kept, so the picture of the product stays the
      // drawn one.
      const sent = Object.values(form).some((value) => value instanceof File && value.size > 0);
      return c.json({ status: sent ? 'status ok' : 'status not ok' });
    });
}
