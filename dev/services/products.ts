/**
 * Per 100 g or ml: kcal, then grams of fat, saturated fat, carbohydrates, sugars, fibre, protein
 * and salt.
 */
type Values = [number, number, number, number, number, number, number, number];

/**
 * One line of the table below, with its numbers parsed. The product server keys its map by `code`,
 * so of two rows with the same code only the later one would be found.
 */
export interface ProductRow {
  /**
   * Thirteen digits, kept as text because a number would lose leading zeros and a lookup pads to
   * this length.
   */
  code: string;
  /**
   * Written in several languages and scripts. The server also gives it out as the English name,
   * and searches look into it.
   */
  name: string;
  /**
   * A comma would make several brands of it, because search hits split the text there.
   */
  brand: string;
  category: string;
  /**
   * Refers to the amount in `per`, not to a serving. For Gouda Slices, `356 28 19 0 0 0 25 1.9`
   * means 356 kcal, 28 g of fat of which 19 g are saturated, 25 g of protein and 1.9 g of salt.
   */
  values: Values;
  /**
   * Free text in several forms: `150 g`, `1 cup (150 g)`, `1-1/2 cups (55 g)` or with words of
   * another language. Nothing here parses it, which is why the amount has a column of its own.
   */
  serving: string;
  /**
   * The amount of one serving as a bare number, in ml if `per` is `100ml` and in grams otherwise.
   * It has to agree with the text before it: `1 can (330 ml)` goes with 330.
   */
  servingSize: number;
  /**
   * A lower-case letter from a to e, or `unknown` as for the beer, so readers can't count on a
   * letter.
   */
  nutriscore: string;
  /**
   * A group from 1 to 4, as a number.
   */
  nova: number;
  /**
   * Two letters, such as `gb`, from which the server makes the tag `en:united-kingdom`.
   * `Intl.DisplayNames` throws at a malformed code, and that would stop the server while it fills
   * its map.
   */
  country: string;
  /**
   * Either `100g` or `100ml`. The server compares it with exactly `100ml` to choose the unit of
   * the serving, so another spelling would turn a drink into grams.
   */
  per: string;
}

/** Products that any shop could sell, by makers that don't exist. */
const table = `
2000000010014|Skyr Natural|Nordhof|Dairies|62 0.2 0.1 4 4 0 11 0.1|150 g|150|a|1|de|100g
2000000010021|Greek Style Yogurt|Nordhof|Dairies|97 7.5 5 3.6 3.6 0 5.4 0.12|1 cup (150 g)|150|b|1|gr|100g
2000000010038|Vanilla Skyr|Fjellmark|Dairies|79 0.2 0.1 9.6 9.2 0 9.4 0.1|170 g|170|a|4|is|100g
2000000010045|Whole Milk 3.5%|Nordhof|Milks|64 3.5 2.4 4.8 4.8 0 3.3 0.1|1 glass (200 ml)|200|b|1|de|100ml
2000000010052|Oat Drink|Haferglück|Plant drinks|46 1.5 0.2 6.7 4.1 0.8 1 0.1|200 ml|200|b|4|se|100ml
2000000010069|Almond Drink Unsweetened|Haferglück|Plant drinks|13 1.1 0.1 0.1 0.1 0.4 0.4 0.13|200 ml|200|a|4|it|100ml
2000000010076|Cream Cheese|Fjellmark|Cheeses|254 25 17 3 3 0 5 0.7|30 g|30|d|4|dk|100g
2000000010083|Gouda Slices|Oudewater|Cheeses|356 28 19 0 0 0 25 1.9|1 slice (25 g)|25|d|3|nl|100g
2000000010090|Feta|Thalassa|Cheeses|264 21 14 1 1 0 17 2.5|50 g|50|d|3|gr|100g
2000000010106|Butter Salted|Oudewater|Butters|741 82 52 0.7 0.7 0 0.7 1.2|10 g|10|e|3|ie|100g
2000000010113|Rolled Oats|Haferglück|Cereals|370 7 1.3 58.7 0.7 10 13.5 0.02|50 g|50|a|1|de|100g
2000000010120|Crunchy Granola Honey|Morrow Mills|Cereals|450 16 2.5 64 21 8 10 0.2|45 g|45|c|4|gb|100g
2000000010137|Muesli Red Berries|Morrow Mills|Cereals|358 5.8 0.9 62 14 9 10 0.03|50 g|50|a|3|gb|100g
2000000010144|Corn Flakes|Morrow Mills|Cereals|378 0.9 0.2 84 8 3 7 1.1|30 g|30|c|4|gb|100g
2000000010151|Wholegrain Bread|Backhaus Ilm|Breads|224 1.8 0.3 41 2.4 8 7.5 1.1|1 slice (45 g)|45|a|3|de|100g
2000000010168|Toast Bread|Backhaus Ilm|Breads|262 3.6 0.4 47 4 3 8.6 1.2|1 slice (25 g)|25|c|4|de|100g
2000000010175|Crispbread Rye|Fjellmark|Breads|334 1.5 0.3 62 2 17 9 1.2|1 slice (10 g)|10|a|3|se|100g
2000000010182|Tortilla Wraps|Casa Loma|Breads|306 7 3 50 2 3 8 1.3|1 wrap (62 g)|62|c|4|mx|100g
2000000010199|Spaghetti No 5|Pastificio Alba|Pastas|359 2 0.5 71 3.5 3 13 0.01|80 g|80|a|1|it|100g
2000000010205|Fusilli Wholewheat|Pastificio Alba|Pastas|348 2.5 0.5 64 3 8 13 0.01|80 g|80|a|1|it|100g
2000000010212|Basmati Rice|Golden Paddy|Rices|349 0.9 0.2 77 0.3 1.4 8.4 0.01|75 g|75|b|1|in|100g
2000000010229|Tomato Passata|Pastificio Alba|Tomato sauces|32 0.2 0 5.1 4.6 1.4 1.5 0.3|100 g|100|a|1|it|100g
2000000010236|Pesto Genovese|Pastificio Alba|Sauces|471 46 6.5 8 4 2 5 2.8|1 tbsp (15 g)|15|e|4|it|100g
2000000010243|Ketchup|Red Barn|Sauces|102 0.1 0 23 22 0.9 1.2 1.8|15 g|15|d|4|us|100g
2000000010250|Peanut Butter Crunchy|Red Barn|Spreads|616 51 8 12 6 8 26 0.9|1 tbsp (15 g)|15|c|3|us|100g
2000000010267|Hazelnut Cocoa Spread|Dolcina|Spreads|539 31 11 57 56 3 6 0.1|15 g|15|e|4|it|100g
2000000010274|Strawberry Jam|Obstgarten|Spreads|247 0.1 0 60 58 1 0.4 0.02|20 g|20|d|3|at|100g
2000000010281|Blossom Honey|Obstgarten|Honeys|320 0 0 80 78 0 0.4 0.01|1 tsp (10 g)|10|d|2|at|100g
2000000010298|Apple Juice|Obstgarten|Juices|46 0.1 0 11 10.5 0.1 0.1 0|200 ml|200|c|1|at|100ml
2000000010304|Orange Juice|Sol de Mar|Juices|43 0.2 0 9 8.8 0.2 0.7 0|200 ml|200|c|1|es|100ml
2000000010311|Cola|Fizzworks|Sodas|42 0 0 10.6 10.6 0 0 0.01|1 can (330 ml)|330|e|4|us|100ml
2000000010328|Cola Zero|Fizzworks|Sodas|0.3 0 0 0 0 0 0 0.02|1 can (330 ml)|330|b|4|us|100ml
2000000010335|Sparkling Water|Quellfrisch|Waters|0 0 0 0 0 0 0 0.01|250 ml|250|a|1|de|100ml
2000000010342|Lager Beer|Brauhof|Beers|42 0 0 3.1 0 0 0.5 0|1 bottle (500 ml)|500|unknown|3|de|100ml
2000000010359|Dark Chocolate 70%|Cacaoteca|Chocolates|582 43 26 33 28 11 9 0.02|25 g|25|e|3|ch|100g
2000000010366|Milk Chocolate|Cacaoteca|Chocolates|545 31 19 58 57 2 7 0.25|25 g|25|e|4|ch|100g
2000000010373|Butter Biscuits|Backhaus Ilm|Biscuits|478 20 12 66 22 2.5 7 0.9|2 biscuits (25 g)|25|e|4|fr|100g
2000000010380|Digestive Biscuits|Morrow Mills|Biscuits|483 21 9.6 64 17 3.6 7.2 1.3|1 biscuit (15 g)|15|e|4|gb|100g
2000000010397|Potato Crisps Salted|Red Barn|Crisps|536 34 3 50 0.5 4.5 6 1.3|30 g|30|d|4|us|100g
2000000010403|Popcorn Sweet|Red Barn|Snacks|442 17 1.7 64 26 9 6 0.5|30 g|30|d|4|us|100g
2000000010410|Protein Bar Peanut|Kraftwerk|Bars|372 13 4.5 33 3 9 33 0.6|1 bar (55 g)|55|c|4|de|100g
2000000010427|Date and Nut Bar|Kraftwerk|Bars|398 18 3 48 42 7 9 0.02|1 bar (40 g)|40|c|1|de|100g
2000000010434|Whey Protein Vanilla|Kraftwerk|Supplements|395 6 4 7 5 0.5 78 0.5|1 scoop (30 g)|30|b|4|de|100g
2000000010441|Tuna in Water|Thalassa|Fishes|116 0.8 0.3 0 0 0 27 0.9|1 can (112 g)|112|a|3|pt|100g
2000000010458|Sardines in Olive Oil|Thalassa|Fishes|222 14 3.3 0 0 0 24 1|1 can (90 g)|90|c|3|pt|100g
2000000010465|Smoked Salmon|Fjellmark|Fishes|179 10 1.8 0.5 0.5 0 22 3|50 g|50|d|3|no|100g
2000000010472|Chicken Breast Fillet|Landhof|Meats|106 1.2 0.4 0 0 0 24 0.15|150 g|150|a|1|de|100g
2000000010489|Cooked Ham|Landhof|Meats|107 3 1.1 1 1 0 19 2|1 slice (20 g)|20|c|4|de|100g
2000000010496|Salami|Landhof|Meats|388 33 13 1 0.5 0 22 4|1 slice (8 g)|8|e|4|it|100g
2000000010502|Tofu Natural|Sojaland|Plant proteins|129 7.6 1.2 1.5 0.5 1 14 0.02|100 g|100|a|1|de|100g
2000000010519|Falafel|Sojaland|Plant proteins|233 11 1.1 21 3 6 9 1.1|1 piece (20 g)|20|b|4|lb|100g
2000000010526|Hummus Classic|Thalassa|Spreads|296 24 2.6 11 1 5 7 1.1|30 g|30|c|4|lb|100g
2000000010533|Chickpeas|Sol de Mar|Legumes|119 2.5 0.3 15 0.6 5.5 6.7 0.5|1 can (240 g)|240|a|3|es|100g
2000000010540|Kidney Beans|Sol de Mar|Legumes|104 0.6 0.1 13 1 8 7.8 0.5|130 g|130|a|3|es|100g
2000000010557|Frozen Peas|Grünfeld|Vegetables|78 0.8 0.2 9.5 4.4 5.5 5.4 0.01|100 g|100|a|1|be|100g
2000000010564|Spinach Leaves|Grünfeld|Vegetables|23 0.4 0.1 1.1 0.4 2.2 2.9 0.2|100 g|100|a|1|be|100g
2000000010571|Frozen Raspberries|Grünfeld|Fruits|43 0.3 0 4.8 4.8 6.7 1.3 0|100 g|100|a|1|rs|100g
2000000010588|Pizza Margherita|Casa Loma|Pizzas|232 8.4 4.3 29 3 2 9 1.2|1 pizza (350 g)|350|c|4|it|100g
2000000010595|Vegetable Lasagne|Casa Loma|Ready meals|118 4.6 2.1 13 3 1.5 5 0.8|400 g|400|b|4|it|100g
2000000010601|Olive Oil Extra Virgin|Thalassa|Oils|822 91 14 0 0 0 0 0|1 tbsp (14 g)|14|c|2|gr|100ml
2000000010618|Roggenvollkornbrot|Backhaus Ilm|Breads|202 1.2 0.2 38 3 9 6.5 1.2|2 Scheiben (90 g)|90|a|3|de|100g
2000000010625|Jamón cocido|Casa Loma|Meats|104 2.5 0.9 1.2 1 0 19 2|3 lonchas (60 g)|60|c|4|es|100g
2000000010632|Pain de mie complet|Verger Bleu|Breads|251 3.9 0.6 42 5 6.5 8.7 1.1|1 tranche de 30 g|30|b|4|fr|100g
2000000010649|Творог 5%|Белая Река|Cheeses|121 5 3.3 3 3 0 16 0.1|2 ст. л. (50 г)|50|b|1|ru|100g
2000000010656|Honey Rings|Red Barn|Cereals|380 3 0.5 80 28 7 8 1.2|1-1/2 cups (55 g)|55|d|4|us|100g`;

/**
 * Runs once, when the module loads. The trim removes the line break after the opening quote.
 * Otherwise the first line would be empty, and splitting its missing values would throw.
 */
export const productRows = table
  .trim()
  .split('\n')
  .map((line): ProductRow => {
    // The names follow the order of the columns. The cast only tells the compiler that there are
    // eleven and checks nothing, so a forgotten column shifts those after it and leaves `per`
    // undefined.
    const [code, name, brand, category, values, serving, size, nutriscore, nova, country, per] =
      line.split('|') as string[] & { length: 11 };
    // Three columns become numbers. The values must be separated by single spaces, since an empty
    // piece between two spaces would count as 0 and move the others: `62 0.2 0.1 4 4 0 11 0.1`
    // gives exactly eight.
    return {
      code: code!,
      name: name!,
      brand: brand!,
      category: category!,
      values: values!.split(' ').map(Number) as Values,
      serving: serving!,
      servingSize: Number(size),
      nutriscore: nutriscore!,
      nova: Number(nova),
      country: country!,
      per: per!,
    };
  });
