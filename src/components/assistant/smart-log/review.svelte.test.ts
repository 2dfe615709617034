/*
 * Takes sentences through `Review` from parsing to saving, then reads the day back with `ann.get`,
 * so that the checks cover what the server holds and not just what the review shows. Each test
 * calls `open()` for its own browser and feeds sentences to `say`, which returns a review that is
 * already parsed. `faults` makes chosen requests fail or lose their answer, and `requests` counts
 * those that were sent.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startBrowser } from '../../../../tests/support/signed-in';
import { MODEL_KEY } from '../../../../dev/services/models';

beforeEach(() => {
  vi.stubEnv('AI_API_KEY', MODEL_KEY);
  vi.stubEnv('AI_PROVIDER', 'claude');
});
afterEach(() => vi.unstubAllEnvs());

/** Opens the review for Ann, who says what she has eaten. */
async function open() {
  const browser = await startBrowser();
  // These imports wait for `startBrowser()`, whereas static ones at the top of the file would load
  // the modules before there is a browser.
  const { envLocks } = await import('@/app/settings');
  const { todaysDate } = await import('@/assistant/today');
  const { addDays } = await import('@/domain/dates');
  const { Review } = await import('./review.svelte');
  envLocks.update((locks) => ({ ...locks, ai: true }));
  const close = vi.fn();
  async function say(text: string) {
    // Each sentence gets a fresh review whose usual meal is slot 0, so entries land there unless a
    // meal is named. The `close` spy is shared by all reviews of one `open()`.
    const review = new Review(todaysDate(), 0, close);
    review.text = text;
    await review.parse();
    return review;
  }
  const dayOf = (date: string) => browser.ann.get(`/diary/${date}`);
  const yesterday = addDays(todaysDate(), -1);
  return { ...browser, say, close, yesterday, today: () => dayOf(todaysDate()) };
}

const food = (name: string, portion: number, unit: string, calories: number, more = {}) => ({
  name,
  portion,
  unit,
  nutrition: { calories },
  ...more,
});

test('spoken amounts are converted to the units of the person’s own foods, which are read once', async () => {
  const { ann, say, requests, today } = await open();
  for (const ownFood of [
    food('Peanut butter', 100, 'g', 588),
    food('Steak', 100, 'g', 271),
    food('Chicken', 4, 'oz', 187),
    food('Bread', 100, 'g', 250, { alt_units: [{ abbr: 'slice', grams: 40 }] }),
    food('Apple', 1, 'piece', 95),
  ])
    await ann.post('/foods', ownFood);
  const sentence = '1 tbsp of peanut butter, 8 oz steak, 200 g chicken, 2 slices of bread';
  const review = await say(`for lunch ${sentence}, 150 g apple and 500 ml of water`);
  // The items are searched at the same time but share one read of the foods. The diary isn't read,
  // because nothing in the sentence refers to yesterday.
  expect(requests('GET /api/foods')).toHaveLength(1);
  expect(requests('GET /api/diary')).toHaveLength(0);
  // Only the apple is a guess: 150 g can't be converted to pieces, so its usual portion of 1 piece
  // stays.
  expect(review.rows.map(({ isGuess }) => isGuess)).toEqual([
    false,
    false,
    false,
    false,
    true,
    false,
  ]);

  await review.save();
  const { items, water } = await today();
  // Calories follow the converted portion: 8 oz of steak are 226.8 g, and 2.268 × 271 gives 615.
  // The 200 g of chicken become 7.05 oz, and 7.05 / 4 × 187 gives 330. Two slices of 40 g are 80 g
  // of bread, which makes 200.
  expect(
    items.map(({ meal, portion, unit, nutrition }: (typeof items)[0]) => [
      meal,
      portion,
      unit,
      Math.round(nutrition.calories),
    ]),
  ).toEqual([
    [1, 14.8, 'g', 87],
    [1, 226.8, 'g', 615],
    [1, 7.05, 'oz', 330],
    [1, 80, 'g', 200],
    [1, 1, 'piece', 95],
  ]);
  expect(water).toMatchObject([{ amount: 500 }]);
});

test('without an amount the usual portion is logged, and called assumed until another is typed', async () => {
  const { ann, say, today } = await open();
  await ann.post('/foods', food('Biscuits', 100, 'g', 480));
  await ann.post(
    '/foods',
    food('Yogurt', 100, 'g', 60, { alt_units: [{ abbr: 'tub', grams: 150 }] }),
  );
  const { rows, save } = await say('a biscuit and a yogurt');
  // The biscuit has no known weight, so its 100 g are assumed. The yogurt counts as one tub of 150
  // g, which is neither assumed nor a guess.
  expect(rows.map(({ isAssumed, isGuess }) => [isAssumed, isGuess])).toEqual([
    [true, false],
    [false, false],
  ]);
  rows[0]!.chosen.portion = '12.5';
  expect(rows[0]!.isAssumed).toBe(false);
  await save();
  expect((await today()).items).toMatchObject([{ portion: 12.5 }, { portion: 150 }]);
});

test.each([
  ['de', 'slice'],
  ['de', 'Scheiben'],
  ['es', 'rebanadas'],
  ['ru', 'ломтика'],
])('in the language "%s", two "%s" of "Brot" are two slices', async (language, unit) => {
  const { ann, say, today, faults } = await open();
  const { setLocale } = await import('@/i18n');
  await setLocale(language);
  await ann.post(
    '/foods',
    food('Brot', 100, 'g', 250, { alt_units: [{ abbr: 'slice', grams: 40 }] }),
  );
  const items = [{ name: 'Brot', quantity: 2, unit }];
  // The model's reply is fixed here, so the cases differ only in the language and the word for the
  // unit, while the sentence stays the same. The food knows its unit as "slice", so each word has
  // to be mapped to that before 2 × 40 g can give 80 g.
  faults.answer('POST /api/ai/chat', 200, { text: JSON.stringify({ meal: 'Breakfast', items }) });
  const review = await say('zum Frühstück zwei Scheiben Brot');
  await review.save();
  expect((await today()).items).toMatchObject([{ meal: 0, name: 'Brot', portion: 80, unit: 'g' }]);
});

test('logging yesterday’s lunch again keeps the link of each entry to its food', async () => {
  const { ann, say, today, yesterday } = await open();
  const { id } = await ann.post('/foods', food('Soup', 300, 'ml', 150));
  const soup = { uuid: 'soup', meal: 1, id, food_server_id: id, ...food('Soup', 300, 'ml', 150) };
  const tea = { uuid: 'tea', meal: 0, ...food('Tea', 200, 'ml', 2) };
  // The two soups differ in `uuid` and quantity, so both must be copied. The tea belongs to meal 0
  // and must stay behind when lunch is asked for.
  await ann.put(`/diary/${yesterday}`, {
    items: [soup, { ...soup, uuid: 'two', quantity: 2 }, tea],
  });
  const review = await say('same as yesterday for lunch');
  await review.save();
  const same = { name: 'Soup', meal: 1, id, food_server_id: id };
  expect((await today()).items).toMatchObject([
    { ...same, quantity: 1 },
    { ...same, quantity: 2 },
  ]);
});

test('a refused entry is not logged, and a second try makes nothing twice', async () => {
  const { ann, say, close, faults, today } = await open();
  const meal = {
    name: 'Pasta',
    items: [food('Noodles', 100, 'g', 350), food('Pesto', 30, 'g', 140)],
  };
  await ann.post('/meals', { ...meal, nutrition: {} });
  const review = await say('skyr natural and my pasta meal');
  review.rows[1]!.meal = 2;
  // Only the write to the diary is refused. By then the skyr, which comes from an outside source,
  // has already been saved as one of Ann's own foods.
  const heal = faults.answer('PUT /api/diary/*', 403, { error: 'Not now' });
  await review.save();
  expect(review).toMatchObject({ step: 'review', error: 'Save failed: Not now' });
  expect(review.rows).toHaveLength(2);
  expect((await today()).items ?? []).toEqual([]);

  heal();
  await review.save();
  expect(close).toHaveBeenCalledOnce();
  const { items } = await today();
  expect(items.map(({ name, meal }: (typeof items)[0]) => [name, meal])).toEqual([
    [expect.stringMatching(/skyr/i), 0],
    ['Noodles', 2],
    ['Pesto', 2],
  ]);
  // The second try used the skyr saved by the first one. Another save of it would make this 2.
  expect(await ann.get('/foods')).toHaveLength(1);
});

test('two quick taps and two lost answers still log everything once', async () => {
  const { ann, say, close, faults, today, flushOutbox } = await open();
  const review = await say('skyr natural and 200 ml of water');
  faults.loseAnswer('POST /api/foods', 1);
  faults.loseAnswer('PUT /api/diary/*', 1);
  // The first call sets the step to 'saving' before it waits for anything, so the second returns
  // without logging.
  await Promise.all([review.save(), review.save()]);
  expect(close).toHaveBeenCalledOnce();
  await vi.waitFor(async () => {
    await flushOutbox();
    expect((await today()).items).toHaveLength(1);
  });
  // Once the entry has arrived, one more flush must not add it again.
  await flushOutbox();
  const { items, water } = await today();
  const [food, ...others] = await ann.get('/foods');
  // `others` must be empty, which proves that the food was created once although the answer to its
  // creation was lost.
  expect([items, water, others]).toMatchObject([[{ id: food.id }], [{ amount: 200 }], []]);
});

test('of the foods in a database that comes first which plainly was meant', async () => {
  const { say } = await open();
  const { rows } = await say('100 g peas');
  // "Peas" is a word of its own in the first name, but only the end of a longer word in the
  // second.
  expect(rows[0]!.candidates.map(({ name }) => name)).toEqual(['Frozen Peas', 'Chickpeas']);
});

test('unknown foods are named, and not logged', async () => {
  const { say, faults, today } = await open();
  expect(await say('hello')).toMatchObject({
    step: 'input',
    error: 'No food items found. Try rephrasing.',
  });
  const review = await say('mushroom soup powder, xyzzy and a sip of water');
  // Only the water has values to log. The other two rows stay in the review but are left out of
  // the save.
  expect(review.toSave).toHaveLength(1);
  await review.save();
  expect(await today()).toMatchObject({ items: [], water: [{ amount: 30 }] });

  faults.answer('GET /off/search*', 503, { error: 'Busy' });
  const { rows } = await say('plugh');
  // A failed search is kept with its own item, so `say` still resolves and the row can show the
  // reason.
  expect(rows[0]!.match.error).toBeTruthy();
});

test('a food is not called unknown if the person’s own foods couldn’t be read', async () => {
  const { say, faults } = await open();
  faults.answer('GET /api/foods*', 403, { error: 'Not now' });
  const { rows } = await say('xyzzy');
  expect(rows[0]!.match.error).toBe('Not now');
});

test('dictated text is added to the typed text, and waits for the person', async () => {
  vi.stubGlobal(
    'SpeechRecognition',
    class {
      onresult = (_: object) => {};
      /**
       * Looks up `onresult` when it is called, so it reaches a handler that was assigned after
       * construction, and answers at once.
       */
      start = () => this.onresult({ results: [[{ transcript: 'and toast' }]] });
    },
  );
  const { say } = await open();
  const { Dictation } = await import('./dictation.svelte');
  // Blank text ends `parse()` early, which leaves the review at the 'input' step.
  const review = await say('');
  review.text = 'two eggs ';
  const dictation = new Dictation(review);
  await dictation.open(true);
  await vi.waitFor(() => expect(review.text).toBe('two eggs and toast'));
  expect(review.step).toBe('input');
  expect(dictation.isListening).toBe(false);
});
