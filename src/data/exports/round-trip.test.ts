/*
 * Runs exports and imports against a browser, a phone with a server and a phone alone, and checks
 * that restoring neither loses nor doubles records. Each test first starts its platform and then
 * calls `openSection`, which loads the app's modules and catches the files and messages that they
 * produce. `live` fills the app with sample records, and `known` reduces its contents to something
 * that can be compared before and after. Other tests break the connection, the server or the app
 * midway.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { expect, onTestFinished, test, vi } from 'vitest';
import { noChange } from '@/domain/merge-day';
import type { DiaryItem, Fast } from '@/domain/records';
import { startBrowser } from '../../../tests/support/signed-in';
import { killAfter, startPhone } from '../../../dev/phone/in-process';
import { startSignedIn } from '../../../dev/phone/signed-in';
import { openWindowOn } from '../../../dev/phone/window';

const DATE = '2026-03-05';
const photo = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEAAAAALAAAAAABAAEAAAIBAAA=';
const picture = { imgUrl: photo, nutrition: { calories: 100 } };

// A restore reloads the page, which would then happen during another test.
Object.assign(URL.prototype, { reload() {} });

/** Opens the import and export section: its jobs, the messages shown, and the files that they make. */
async function openSection(folder?: string) {
  // Holds the newest file that the page offered for download. It is used where there is no
  // download folder to read from.
  let blob = new Blob();
  vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(URL, 'createObjectURL').mockImplementation((file) => {
    blob = file as Blob;
    return 'blob:';
  });
  // Stands in for the download link, so that a click does nothing.
  const link = { click() {}, remove() {} };
  Object.assign(document, { createElement: () => link, body: { append() {} } });
  // These are loaded here and not at the top of the file, because the callers have to set up the
  // phone or browser before the app's modules run.
  const [{ toasts }, exports, { portableImport }, { foodsImport }, { ZvApi }] = await Promise.all([
    import('@/app/notices'),
    import('.'),
    import('@/data/imports/portable'),
    import('@/data/imports/foods'),
    import('@/data/api'),
  ]);
  const said: string[] = [];
  onTestFinished(
    toasts.subscribe((all) => {
      // Notes only the newest message, and not if it equals the one before. Two failures in a row
      // with the same text therefore appear once in `said`.
      const last = all.at(-1);
      if (last && said.at(-1) !== last.message) said.push(last.message);
    }),
  );
  // Takes the first JSON file listed in the folder, so this fits tests that export once.
  const written = async () =>
    folder
      ? readFileSync(`${folder}/${readdirSync(folder).find((name) => name.endsWith('.json'))}`)
      : blob.arrayBuffer();
  return {
    ZvApi,
    said,
    foodsImport,
    ...exports,
    export: async () => {
      expect([await exports.exportPortableJson.start(), said]).toEqual([true, expect.anything()]);
      return new File([await written()], 'backup.json');
    },
    restore: (file: File) => portableImport.start(file),
  };
}
type Section = Awaited<ReturnType<typeof openSection>>;

/**
 * The uuid is also the name, so that a test can tell entries apart by name.
 */
const entry = (uuid: string, more = {}): DiaryItem => ({
  uuid,
  meal: 0,
  name: uuid,
  nutrition: {},
  ...more,
});

/**
 * Reads the day first and saves it with the new entry at the end, because the save takes the day's
 * whole list. The day's own values win over those of `noChange`.
 */
async function log({ ZvApi }: Section, item: DiaryItem) {
  const day = await ZvApi.getDiaryDate(DATE);
  const items = [...day.items, item];
  return ZvApi.saveDiaryDate(DATE, { ...noChange(), ...day, notes: day.notes ?? '', items });
}

/**
 * Makes at least one record of each kind, with links between them: the meal contains Oats, and the
 * diary entry refers to Oats by its id. The fast is ended, so `known` shows it as `[14, true]`.
 */
async function live(section: Section) {
  const { ZvApi } = section;
  const oats = await ZvApi.createFood({ name: 'Oats', ...picture });
  await ZvApi.createFood({ name: 'Milk', nutrition: {} });
  await ZvApi.createMeal({ name: 'Porridge', nutrition: {}, items: [{ ...oats }] });
  await ZvApi.createActivity({ date: DATE, name: 'Run', kcal: 300 });
  await log(section, entry('porridge', { id: oats.id }));
  const fast = await ZvApi.post<Fast>('/api/fasts/start', { goal_hours: 14 });
  await ZvApi.post(`/api/fasts/${fast.id}/end`);
}

const ALL = ['1900-01-01', '2999-12-31'] as const;
/**
 * Foods and entries prefer the server's id over the phone's own, so that an entry and its food can
 * be compared by the same number. Foods are sorted by name, which puts Milk before Oats whatever
 * the order of their creation.
 */
const known = async ({ ZvApi }: Section) => ({
  foods: (await ZvApi.getFoods()).map(({ name, id, server_id }) => [name, server_id ?? id]).sort(),
  meals: (await ZvApi.getMeals()).map(({ name, items }) => [name, items.length]),
  entries: (await ZvApi.getDiaryDate(DATE)).items.map(({ name, id, food_server_id }) => [
    name,
    food_server_id ?? id,
  ]),
  activity: (await ZvApi.getActivityRange(...ALL)).map(({ name }) => name),
  fasts: (await ZvApi.get<Fast[]>('/api/fasts')).map(({ goal_hours, end_at }) => [
    goal_hours,
    !!end_at,
  ]),
});

const places = {
  async 'phone with server'() {
    const { phone } = await startSignedIn();
    return openSection(phone.file('/shared/Download'));
  },
  async 'phone alone'() {
    vi.spyOn(console, 'log').mockReturnValue();
    const { phone } = startPhone();
    openWindowOn(phone);
    // The mode has to be stored before `openSection` loads the app.
    localStorage.setItem('zv:nativeMode', 'local');
    return openSection(phone.file('/shared/Download'));
  },
  async web() {
    await startBrowser();
    return openSection();
  },
};

test.each(Object.entries(places))(
  'restoring an export twice removes and adds nothing (%s)',
  async (_, open) => {
    const section = await open();
    await live(section);
    const file = await section.export();
    // This entry and the new name below are missing from the file. Restoring it must neither
    // remove the entry nor bring the food back under its old name.
    await log(section, entry('apple'));
    const [food] = await section.ZvApi.getFoods();
    await section.ZvApi.updateFood(food!.id, { ...food!, name: 'Renamed' });
    const before = await known(section);
    for (let round = 0; round < 2; round++) expect(await section.restore(file)).toBe(true);
    expect(await known(section)).toEqual(before);
    expect(before.entries.map(([name]) => name)).toEqual(['porridge', 'apple']);

    // With everything deleted, the same file has to bring back the state at the time of the
    // export: the old food names, and no apple.
    await section.ZvApi.del('/api/data');
    expect((await known(section)).fasts).toEqual([]);
    expect(await section.restore(file)).toBe(true);
    const { foods, entries, ...rest } = await known(section);
    expect(foods.map(([name]) => name)).toEqual(['Milk', 'Oats']);
    // `foods[1]` is Oats, so the restored entry has to point to the restored food, whatever id
    // that has now.
    expect(entries).toEqual([['porridge', foods[1]![1]]]);
    expect(rest).toEqual({ meals: [['Porridge', 1]], activity: ['Run'], fasts: [[14, true]] });
  },
);

test('an import doesn’t send waiting changes a second time', async () => {
  const { phone, laptop, faults, syncNow } = await startSignedIn();
  const section = await openSection(phone.file('/shared/Download'));
  // While the server refuses foods, the new one stays waiting on the phone. The import has to
  // refuse as well, since the file holds the same food and it could otherwise arrive twice.
  const heal = faults.refuseTable('foods', 'The pantry is closed.');
  await section.ZvApi.createFood({ name: 'Oats', nutrition: {} });
  const file = await section.export();
  expect(await section.restore(file)).toBe(false);
  expect(section.said.at(-1)).toContain("hasn't reached your server yet");
  heal();
  expect(await section.restore(file)).toBe(true);
  await syncNow();
  // The patterns also fix the lengths: exactly one food on the server and one on the phone.
  expect([await laptop.get('/foods'), await section.ZvApi.getFoods()]).toMatchObject([[{}], [{}]]);
});

test('a browser without a connection refuses to export, because it knows only some days', async () => {
  const { ann, connect } = await startBrowser();
  // The server has two days, but the page opens only one of them before it goes offline. An export
  // from what it knows would lack the other.
  for (const date of [DATE, '2026-03-06']) await ann.put(`/diary/${date}`, { items: [entry('a')] });
  const section = await openSection();
  await section.ZvApi.getDiaryDate(DATE);
  connect(false);
  for (const one of [section.exportPortableJson, section.exportDiaryCsv])
    expect(await one.start()).toBe(false);
  // Both exports fail with the same words, which `said` keeps once.
  expect(section.said).toEqual(['Export failed: You need to be online for this.']);
});

test('an import sends photos first, and adds nothing until everything has arrived', async () => {
  const { ann, faults, requests } = await startBrowser();
  const section = await openSection();
  // The ids run from 1 to 9, and each picture address ends differently, from `AA0=` to `AA8=`.
  const foodList = Array.from({ length: 9 }, (_, id) => ({
    id: id + 1,
    name: `Food ${id}`,
    created_at: '2026-03-05 12:00:00',
    nutrition: {},
    imgUrl: photo.replace('AAA=', `AA${id}=`),
  }));
  // The meal names should be a list, not a number. The foods must arrive anyway, and this setting
  // must not be stored.
  const file = new File([JSON.stringify({ foodList, settings: { mealNames: 5 } })], 'a.json');
  const heal = faults.answer('POST /api/upload', 502, '<html>');
  expect(await section.restore(file)).toBe(false);
  // The failed upload must end the import before any record is sent, so that no food arrives
  // without its picture.
  expect(requests('POST /api/data/import')).toEqual([]);
  heal();
  expect(await section.restore(file)).toBe(true);
  const foods: { img_url: string }[] = await ann.get('/foods');
  expect(foods.filter(({ img_url }) => img_url.startsWith('/uploads/'))).toHaveLength(9);
  expect(await ann.get('/settings')).toEqual({});
});

test('an imported list arrives once, also if the answer is lost, but can be imported again on purpose', async () => {
  const { ann, faults } = await startBrowser();
  const section = await openSection();
  const oats = { name: 'Oats', portion: 100, unit: 'g', nutrition: { calories: 370 } };
  // Two identical foods in one list are both wanted, so they must not be taken for a repetition.
  const foods = [oats, oats].map((food) => ({
    ...food,
    brand: null,
    barcode: '12',
    category: null,
  }));
  faults.loseAnswer('POST /api/data/import', 1);
  // The first start fails because its answer is lost, and the second returns false at once because
  // the job is running.
  const tries = [section.foodsImport.start(foods, 0), section.foodsImport.start(foods, 0)];
  expect(await Promise.all(tries)).toEqual([false, false]);
  // The server has the list already, and this try sends the same keys, so there are still two
  // foods. The 1 only changes the message.
  expect(await section.foodsImport.start(foods, 1)).toBe(true);
  expect(section.said.at(-1)).toBe('Imported 2 foods (1 duplicate barcode skipped)');
  expect(await ann.get('/foods')).toHaveLength(2);
  // A success gives the list a new identity, so importing it again adds two more: four in all.
  await section.foodsImport.start(foods, 0);
  expect(await ann.get('/foods')).toHaveLength(4);
});

const NONE = "This file isn't a backup";
// The first five are valid JSON without a list of records. The last one breaks off in the middle,
// which gets a longer reason.
test.each([
  ...['{}', '[]', 'null', '{"settings":{}}', '{"foodList":{}}'].map((text) => [text, NONE]),
  ['{"foodList":[{"name":"Oa', "This file isn't a backup, or part of it is missing."],
])('a file of %s is refused: %s', async (text, reason) => {
  const section = await places['phone alone']();
  expect(await section.restore(new File([text], 'a.json'))).toBe(false);
  expect(section.said).toEqual([`Import failed: ${reason}`]);
});

test('if the app is killed while it restores, the next try adds the rest, and nothing twice', async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  const made = { created_at: '2026-03-05 12:00:00', nutrition: {} };
  const foodList = [1, 2].map((id) => ({ ...made, id, name: `Food ${id}`, imgUrl: photo }));
  const meals = [{ ...made, id: 1, name: 'Stew', items: [{ id: 1, name: 'Food 1' }] }];
  const diary = ['2026-03-05', '2026-03-06'].map((date) => ({ date, items: [entry('a')] }));
  const activity = [{ ...made, id: 1, date: DATE, name: 'Run', kcal: 300 }];
  const file = new File([JSON.stringify({ foodList, meals, diary, activity })], 'a.json');
  const device = startPhone();
  const open = () => {
    openWindowOn(device.phone);
    localStorage.setItem('zv:nativeMode', 'local');
    return openSection();
  };
  let killed = true;
  // Kills the app after 0 steps, then 7, then 14, until a restore finishes first. The device is
  // the same throughout, so each try meets what the earlier ones left behind.
  for (let steps = 0; killed; steps += 7) {
    const section = await open();
    await section.ZvApi.getFoods();
    killed = await Promise.race([
      killAfter(device, steps).then(() => true),
      section.restore(file).then(() => false),
    ]);
    device.restart();
  }
  const section = await open();
  expect(await known(section)).toMatchObject({
    foods: [
      ['Food 1', 1],
      ['Food 2', 2],
    ],
    meals: [['Stew', 1]],
    entries: [['a', undefined]],
    activity: ['Run'],
  });
  expect(await section.ZvApi.getAllDiary()).toHaveLength(2);
});
