/*
 * Works through the diary as a person would: logging, editing, moving and deleting entries,
 * writing notes, and doing so while the server is slow, refuses or changes underneath. Tests seed
 * days through `open`, act through the small locator helpers below, and compare the page with what
 * `server.anybody` reads back. `server.faults` makes the moment between action and answer visible:
 * `hold` returns a function that lets requests go on, `answer` one that ends the forced reply.
 * Both have to be set before the action that sends the request.
 */
import type { Locator, Page } from '@playwright/test';
import { addDays, localDateStr } from '@/domain/dates';
import type { DiaryItem } from '@/domain/records';
import { expect, test, ways } from './journey';
import { expectAccessible } from './support/accessible';

const today = localDateStr(new Date());
const yesterday = addDays(today, -1);

/**
 * The name doubles as uuid, so two entries of the same name count as the same one unless `changes`
 * says otherwise. The merge is shallow: a given `nutrition` replaces all four values. Meal 0 is
 * Breakfast, 1 Lunch and 2 Dinner.
 */
const entry = (name: string, changes: Partial<DiaryItem> = {}): DiaryItem => ({
  uuid: name,
  meal: 0,
  name,
  portion: 100,
  unit: 'g',
  quantity: 1,
  nutrition: { calories: 200, proteins: 10, carbohydrates: 30, fat: 4 },
  ...changes,
});
/**
 * Without arguments this seeds today as a day that exists but has no entries.
 */
const dayWith = (...items: DiaryItem[]) => ({ days: [{ date: today, items }] });

const meal = (page: Page, name: string) => page.getByRole('region', { name, exact: true });
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const sheet = (page: Page) => page.getByRole('dialog');
/**
 * Both clicks happen within one call inside the page. Two clicks by Playwright would each wait for
 * a visible and enabled button, which leaves the app time to close the sheet in between.
 */
const tapTwice = (target: Locator) =>
  target.evaluate((element: HTMLElement) => {
    element.click();
    element.click();
  });

for (const way of ways)
  test(`an entry can be logged, changed, moved and removed, also after a reload (${way})`, async ({
    open,
  }) => {
    const app = await open(way);
    const { page } = app;
    await button(page, 'Quick calories for Breakfast').click();
    await expect(sheet(page).getByLabel('Energy')).toBeFocused();
    // The line break presses Enter, so this tries to submit zero. The sheet has to stay and
    // explain itself in the field's description.
    await page.keyboard.type('0\n');
    await expect(sheet(page).getByLabel('Energy')).toHaveAccessibleDescription(/positive/);
    await sheet(page).getByLabel('Energy').fill('240');
    await tapTwice(sheet(page).getByRole('button', { name: 'Add', exact: true }));
    await expect(meal(page, 'Breakfast')).toContainText(/Quick Calories\s+240 kcal/);

    await button(page, 'Edit Quick Calories').click();
    await sheet(page).getByLabel('Name').fill('Bun');
    await sheet(page).getByLabel('Energy').fill('300');
    await tapTwice(button(page, 'Save'));
    // A count of exactly one shows that the double tap on "Save" was handled as one change.
    await expect(page.getByText('Updated')).toHaveCount(1);
    await expect(sheet(page)).toBeHidden();

    await button(page, 'Actions for Bun').click();
    await button(page, 'Move to Meal').click();
    await sheet(page).getByRole('button', { name: 'Dinner' }).click();
    await expect(page.getByText('Moved to Dinner')).toBeVisible();
    // From here on the entry can't come from the page's memory, so the move must have been stored.
    await app.reload();
    await expect(meal(page, 'Dinner')).toContainText(/Bun\s+300 kcal/);

    await button(page, 'Actions for Bun').click();
    await button(page, 'Delete').click();
    await button(page, 'Remove').click();
    await expect(page.getByText('Item removed')).toBeVisible();
    await app.reload();
    await expect(meal(page, 'Dinner')).toContainText('Tap to add food');
  });

test('changing an amount keeps what another device has changed', async ({ open, server }) => {
  const { page } = await open('web', dayWith(entry('Oats')));
  await button(page, /^Oats/).click();
  const amount = sheet(page).getByLabel('Number of Servings');
  await expect(amount).toBeFocused();
  const elsewhere = { items: [entry('Oats')], notes: 'Slept well', body_stats: { weight: 70 } };
  // Written past the page while the sheet is open, so what the page knows of this day is out of
  // date when it saves.
  await server.anybody.put(`/diary/${today}`, elsewhere);
  // The field isn't cleared before. The total of 300 g below comes out only if the 2 replaces the
  // old 1 instead of joining it.
  await page.keyboard.type('2');
  await sheet(page).getByLabel('Serving Size').fill('150');
  // Two servings of 150 g make 300 g, and at 200 kcal per 100 g that is 600 kcal.
  await expect(sheet(page)).toContainText('Total Amount 300g');
  await expect(sheet(page)).toContainText('600 kcal');
  await page.keyboard.press('Enter');
  await expect(meal(page, 'Breakfast')).toContainText(/300g\s+600 kcal/);
  await expect(page.getByText('Updated')).toBeVisible();
  // Nutrition is stored per serving, here 300 kcal for 150 g, with the quantity kept apart. Note
  // and weight are the ones written from elsewhere, and must have survived the save.
  expect(await server.anybody.get(`/diary/${today}`)).toMatchObject({
    notes: 'Slept well',
    body_stats: { weight: 70 },
    items: [{ portion: 150, quantity: 2, nutrition: { calories: 300 } }],
  });
});

test('a change shows at once, and a refused one comes back to be tried again', async ({
  open,
  server,
}) => {
  const { page } = await open('web', dayWith(entry('Oats')));
  await button(page, /^Oats/).click();
  const heal = server.faults.answer('PUT /api/diary/:date', 400, { error: 'Not like this.' });
  // Together with the line above, the request is first held and then refused. In between, the page
  // has no answer and can be examined for what it shows on its own.
  const release = server.faults.hold('PUT /api/diary/:date');
  await sheet(page).getByLabel('Number of Servings').fill('3');
  await page.keyboard.press('Enter');
  await expect(sheet(page)).toBeHidden();
  // Three servings of 200 kcal, although the server hasn't replied yet.
  await expect(meal(page, 'Breakfast')).toContainText('600 kcal');

  release();
  await expect(page.getByText('Not like this.')).toBeVisible();
  await expect(meal(page, 'Breakfast')).toContainText('200 kcal');
  // After the refusal the entry is back at its old value, while the sheet opens again with the
  // typed 3, so nothing has to be entered twice.
  await expect(sheet(page).getByLabel('Number of Servings')).toHaveValue('3');
  heal();
  await button(page, 'Save').click();
  await expect(page.getByText('Updated')).toBeVisible();
});

test('a note that is typed while its day loads is kept beside the stored one', async ({
  open,
  server,
}) => {
  const { page } = await open('web', { days: [{ date: yesterday, notes: 'Ran 5 km' }] });
  const note = page.getByRole('textbox', { name: 'Day Notes' });
  // Held before the day is changed, or its note could arrive before the typing starts.
  const arrive = server.faults.hold('GET /api/diary/:date');
  await button(page, 'Previous Day').click();
  await button(page, 'Day Notes').click();
  await note.pressSequentially('Slept');
  // Leaving the field while the day is still loading must neither overwrite the stored note, which
  // the page doesn't know yet, nor lose the typed one. The typing then goes on, to cover text from
  // before and after this moment.
  await note.blur();
  await note.pressSequentially(' well');
  arrive();
  await note.blur();
  // The stored note comes first, then the typed one on a line of its own.
  await expect(note).toHaveValue('Ran 5 km\nSlept well');
  // Saving goes on after the field shows the result, so the server is asked repeatedly.
  await expect
    .poll(async () => (await server.anybody.get(`/diary/${yesterday}`)).notes)
    .toBe('Ran 5 km\nSlept well');

  // The second half goes one day further back, to a day without a note. The section is toggled
  // twice while loading, and the arrival of the empty day must not hide the field after that.
  const arriveToo = server.faults.hold('GET /api/diary/:date');
  await button(page, 'Previous Day').click();
  await expect(note).toHaveValue('');
  await button(page, 'Day Notes').click();
  await button(page, 'Day Notes').click();
  arriveToo();
  await expect(meal(page, 'Breakfast')).toContainText('Tap to add food');
  await expect(note).toBeVisible();
});

for (const isLoading of [false, true])
  test(`a note isn’t lost if the page is closed while it is typed (${isLoading ? 'the day is still loading' : 'beside a stored one'})`, async ({
    open,
    server,
  }) => {
    const { page } = await open('web', { days: [{ date: yesterday, notes: 'Ran 5 km' }] });
    const note = page.getByRole('textbox', { name: 'Day Notes' });
    // A function that does nothing stands in when no request is held, so `arrive` can be called in
    // both cases.
    const arrive = isLoading ? server.faults.hold('GET /api/diary/:date') : () => {};
    await button(page, 'Previous Day').click();
    await button(page, 'Day Notes').click();
    // Beside a stored note, the typing may begin only once that note is in the field. In the
    // loading case the field has to be empty still.
    await expect(note).toHaveValue(isLoading ? '' : 'Ran 5 km');
    // Puts the cursor behind the existing text, so that ", slept" is appended to it.
    await note.press('End');
    await note.pressSequentially(isLoading ? 'Slept' : ', slept');
    // The field is never left, so leaving the page is the last chance to keep the text.
    await page.reload();
    // Released after the reload, so that the first page never learns of the stored note and the
    // two have to be joined later.
    arrive();
    await expect
      .poll(async () => (await server.anybody.get(`/diary/${yesterday}`)).notes)
      .toBe(isLoading ? 'Ran 5 km\nSlept' : 'Ran 5 km, slept');
  });

/** Comes back to the page. The diary then goes on to today, unless a sheet is open. */
const lookAway = (page: Page) =>
  page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));

test('a sheet saves to the day for which it was opened', async ({ open, server }) => {
  const { page } = await open('web', dayWith(entry('Oats')));
  await button(page, 'Previous Day').click();
  await expect(page.getByText('Yesterday')).toBeVisible();
  await button(page, 'Quick calories for Lunch').click();
  // With the sheet open, the diary has to stay on yesterday. Going on to today here would send the
  // 99 kcal to the wrong day.
  await lookAway(page);
  await sheet(page).getByLabel('Energy').fill('99');
  await page.keyboard.press('Enter');
  await expect
    .poll(async () => (await server.anybody.get(`/diary/${yesterday}`)).items)
    .toMatchObject([{ meal: 1, nutrition: { calories: 99 } }]);
  await expect(meal(page, 'Lunch')).toContainText('99 kcal');
  // Now that the sheet is closed, the same event does lead to today, where Oats are in Breakfast
  // and Lunch is empty.
  await lookAway(page);
  await expect(meal(page, 'Breakfast')).toContainText('Oats');
  await expect(meal(page, 'Lunch')).toContainText('Tap to add food');
});

test('the diary shows the day to which a food was logged, also after a reload in between', async ({
  open,
}) => {
  const foods = [{ name: 'Apple', nutrition: { calories: 52 } }];
  const { page } = await open('web', { foods, settings: { diaryPromptQuantity: false } });
  await button(page, 'Previous Day').click();
  await meal(page, 'Lunch').getByText('Tap to add food').click();
  // Waits for the food list, so that the reload happens there and not on the diary.
  await expect(button(page, /^Apple/)).toBeVisible();
  // Drops everything held in memory. The chosen day and meal have to be known to the page in some
  // other way.
  await page.reload();
  await button(page, /^Apple/).click();
  await expect(page.getByText('Yesterday')).toBeVisible();
  await expect(meal(page, 'Lunch')).toContainText('Apple');
});

test('the second tap of a double tap does nothing to what has just appeared', async ({ open }) => {
  // Twenty foods make the list long enough to have a row at the height where "Tap to add food"
  // was.
  const foods = Array.from({ length: 20 }, (_, place) => ({
    name: `Food ${place}`,
    nutrition: { calories: 50 },
  }));
  const { page } = await open('web', { foods, settings: { diaryPromptQuantity: false } });
  // The place is measured once, before the first tap, because the later taps are meant to hit
  // whatever has appeared there.
  const { y } = (await meal(page, 'Lunch').getByText('Tap to add food').boundingBox())!;
  const food = button(page, /^Food \d/).first();
  // The click count is passed on to the page, so 2 marks a tap as the second half of a double tap.
  const tap = async (clickCount: number) => {
    await page.mouse.move(200, y + 5);
    await page.mouse.down({ clickCount });
    await page.mouse.up({ clickCount });
  };
  await tap(1);
  await expect(food).toBeVisible();
  await tap(2);
  // Gives a wrongly accepted tap time to log the food and leave the list, which the next line
  // would notice.
  await page.waitForTimeout(500);
  await expect(food).toBeVisible();
  // The same place, now tapped on its own, does log a food. This proves that the ignored tap had
  // hit one as well.
  await tap(1);
  await expect(meal(page, 'Lunch')).toContainText('Food');
});

test('each tap in one place logs the same glass, or removes another one, however slow the server is @chromium', async ({
  open,
  server,
}) => {
  const { page } = await open('web', dayWith());
  await button(page, 'Log Water').click();
  /** Later taps hit whatever is there by then. The pauses are longer than those of a double tap. */
  async function tapThrice(name: string | RegExp) {
    // Measured once for three taps. If the list of glasses pushed the buttons around, the second
    // tap would hit something else.
    const { x, y } = (await sheet(page).getByRole('button', { name }).last().boundingBox())!;
    for (let tap = 0; tap < 3; tap++) {
      await page.touchscreen.tap(x + 20, y + 20);
      await page.waitForTimeout(500);
    }
  }
  const glasses = sheet(page).getByRole('button', { name: 'Remove 250 ml' });
  await expect(sheet(page)).toContainText('No water');
  await tapThrice(/Small Bottle/);
  await expect(glasses).toHaveCount(3);

  // These requests are never released, so the glasses have to disappear without any answer from
  // the server.
  server.faults.hold('PUT /api/diary/:date');
  for (const left of [2, 1, 0]) {
    await glasses.first().click();
    await expect(glasses).toHaveCount(left);
  }
});

test('what the day doesn’t show yet stays open until it is saved', async ({ open, server }) => {
  const { page } = await open('web', { settings: { diaryShowActivity: true } });
  await button(page, 'Tap to Add Activity').click();
  await sheet(page).getByLabel('Activity', { exact: true }).fill('Rowing');
  await sheet(page)
    .getByLabel(/^Calories Burned/)
    .fill('300');
  await sheet(page).getByText('Save as template').click();
  // Holds the request that creates the activity, to see the sheet while it waits: still open, with
  // its button disabled against a second tap.
  const answer = server.faults.hold('POST /api/activity');
  await button(page, 'Add to Diary').click();
  await expect(button(page, 'Adding…')).toBeDisabled();
  answer();
  await expect(sheet(page)).toBeHidden();
  // The sheet may close only when there is something to show, so the entry has to be there as
  // well.
  await expect(button(page, /^Rowing/)).toBeVisible();

  // The templates arrive after the field has got the focus.
  await button(page, 'Add Activity').last().click();
  await button(page, /^Rowing.*Template/).click();
  await expect(sheet(page).getByLabel('Activity', { exact: true })).toHaveValue('Rowing');
});

test('an entry is moved on the day on which its menu was opened', async ({ open, server }) => {
  // An early version has copied this entry from one day to the next, so both have the same uuid.
  const items = [entry('Oats')];
  const days = [yesterday, today].map((date) => ({ date, items }));
  const { page } = await open('web', { days });
  await button(page, 'Previous Day').click();
  await expect(page.getByText('Yesterday')).toBeVisible();
  await button(page, 'Actions for Oats').click();
  await button(page, 'Move to Meal').click();
  // The menu's sheet is open, so the day must not change. If it did, the shared uuid would let the
  // move succeed on today's copy without any error.
  await lookAway(page);
  await sheet(page).getByRole('button', { name: 'Dinner' }).click();
  await expect(page.getByText('Moved to Dinner')).toBeVisible();
  const mealOn = async (date: string) => (await server.anybody.get(`/diary/${date}`)).items[0].meal;
  // Yesterday's copy is now in Dinner (2), today's still in Breakfast (0).
  expect([await mealOn(yesterday), await mealOn(today)]).toEqual([2, 0]);
});

test('a menu opens again after "Delete" was cancelled, and the keyboard’s focus returns', async ({
  open,
}) => {
  const { page } = await open('web', dayWith(entry('Oats')));
  const actions = button(page, 'Actions for Oats');
  await actions.click();
  await button(page, 'Delete').click();
  const question = page.getByRole('alertdialog');
  await expect(question).toBeVisible();
  // Before that, a tap on "Cancel" counts as the second half of a double tap.
  await page.waitForTimeout(500);
  await question.getByRole('button', { name: 'Cancel' }).click();
  await expect(actions).toBeFocused();
  // Enter goes to the element with the focus. The menu opens again only if the focus really came
  // back to its button.
  await page.keyboard.press('Enter');
  await button(page, 'Edit').click();
  await expect(sheet(page).getByLabel('Number of Servings')).toBeFocused();
  await page.keyboard.press('Escape');
  await expect(actions).toBeFocused();
});

test('holding an entry opens only its menu @chromium', async ({ open }) => {
  const { page } = await open('web', dayWith(entry('Oats')));
  const { x, y } = (await button(page, /^Oats/).boundingBox())!;
  const hand = await page.context().newCDPSession(page);
  // A start without an end keeps the finger down. For `touchEnd` no points are passed, and the
  // empty list says that no finger is left.
  const touch = (type: 'touchStart' | 'touchEnd', ...touchPoints: { x: number; y: number }[]) =>
    hand.send('Input.dispatchTouchEvent', { type, touchPoints });
  await touch('touchStart', { x: x + 80, y: y + 20 });
  // The menu has to come up during the hold, before the finger is lifted.
  await expect(button(page, 'Move to Meal')).toBeVisible();
  await touch('touchEnd');
  // Lifting the finger could still cause a click that opens the entry's own sheet. It gets time to
  // do so before the sheets are counted.
  await page.waitForTimeout(300);
  await expect(sheet(page)).toHaveCount(1);
});

test('a day that can’t be read doesn’t look empty', async ({ open, server }) => {
  const { page } = await open('web', dayWith(entry('Oats')));
  await expect(meal(page, 'Breakfast')).toContainText('Oats');
  // Set once today is on the screen, so that just the next day fails to load.
  const heal = server.faults.answer('GET /api/diary/:date', 500, { error: 'The disk is full.' });
  await button(page, 'Next Day').click();
  await expect(page.getByText('The disk is full.')).toBeVisible();
  // Neither the invitation to add food nor any calories may show, since both would claim to know
  // what the day holds.
  await expect(page.getByText('Tap to add food')).toHaveCount(0);
  await expect(page.getByText('kcal')).toHaveCount(0);
  heal();
  await button(page, 'Retry').click();
  // The next day really is empty, and each of its four meals says so.
  await expect(page.getByText('Tap to add food')).toHaveCount(4);
  await expect(page.getByText('The disk is full.')).toBeHidden();
});

test('the calorie goal grows with exercise, in the person’s unit', async ({ open, server }) => {
  // 2,500 kcal × 0.8 gives a goal of 2,000 kcal, which is 8,368 kJ at 4.184 kJ per kcal. The 300
  // kcal of activity are 1,255 kJ, together 9,623 kJ.
  server.faults.answer('GET /api/wellness/calories-out', 200, { calories_out: 2500 });
  server.faults.answer('GET /api/activity/sum/:date', 200, { effective: 300 });
  const settings = {
    calorieGoalMode: 'dynamic',
    calorieGoalFactor: 0.8,
    diaryShowActivity: true,
    calorieAdjustFromActivity: true,
    diaryTotalsMode: 'remaining',
    energyUnit: 'kJ',
    goals: { carbohydrates: { max: 50, isPercent: true } },
  };
  const { page } = await open('web', { settings, ...dayWith(entry('Oats')) });
  await button(page, 'Expand nutrition panel').click();
  const dock = page.locator('.bottom-dock');
  await expect(dock).toContainText('Goal 8,368 + Activity 1,255 = 9,623 kJ');
  // Half of the 2,000 kcal at 4 kcal per gram is 250 g of carbohydrates, less the 30 g of the
  // Oats. Activity isn't part of this: 2,300 kcal would give 287.5 g instead.
  await expect(dock).toContainText('220g Carbs');
  // 9,623 kJ less the 837 kJ (200 kcal) of the Oats.
  await expect(dock).toContainText(/8,786 .*kJ\s+left/);
});

test('widgets are beside the meals on wide screens, and slide in on narrow ones', async ({
  open,
}) => {
  const { page } = await open('web', dayWith(entry('Oats')));
  const widgets = page.getByRole('heading', { name: 'Overview' });
  await expect(meal(page, 'Breakfast')).toBeVisible();
  await expect(widgets).toBeHidden();
  await page.setViewportSize({ width: 1440, height: 900 });
  // That this button can be clicked shows that the panel is open by default on a wide window. The
  // reload then checks that hiding it is remembered.
  await button(page, 'Hide widget panel').click();
  await page.reload();
  await expect(meal(page, 'Breakfast')).toBeVisible();
  await expect(widgets).toBeHidden();
  await button(page, 'Open widget panel').click();
  await expect(widgets).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(widgets).toBeHidden();
  // Opened from its button, the panel closes on Escape. Pinned, it stays, and the button for
  // opening it goes away.
  await button(page, 'Open widget panel').click();
  await button(page, 'Pin widget panel').click();
  await expect(widgets).toBeVisible();
  await expect(button(page, 'Open widget panel')).toBeHidden();
});

test('the diary is accessible', async ({ open }) => {
  // A quick entry and one with ingredients are drawn differently from a plain food, so the check
  // covers all three kinds.
  const snack = entry('Snack', { type: 'quick_calories' });
  const chili = entry('Chili', { _splitItems: [entry('Beans')] });
  const settings = { goals: { sodium: { max: 1 }, fat: { max: 70 } } };
  const { page } = await open('web', { settings, ...dayWith(entry('Oats'), snack, chili) });
  await button(page, 'Expand ingredients').click();
  await button(page, 'Expand nutrition panel').click();
  // Lets the opened parts settle, so that the check doesn't judge a state halfway through a
  // transition.
  await page.waitForTimeout(500);
  await expectAccessible(page);
  await page.setViewportSize({ width: 1440, height: 900 });
  // The second check covers the wide layout together with what opens for an entry.
  await button(page, /^Oats/).click();
  await page.waitForTimeout(500);
  await expectAccessible(page);
});
