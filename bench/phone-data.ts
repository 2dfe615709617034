/*
 * Times the app's own reads and writes of a phone's database, each beside plain SQL that does
 * little more than touch the same kind of rows. The figures share one phone, which onPhone opens
 * on first use, so what one of them writes is still there for the next. Modules of the app are
 * imported inside the callbacks, after that phone has been set up.
 */
import { DatabaseSync } from '@photostructure/sqlite';
import { alternate, type Figure } from './figure';
import { READ_DAY, logItem, DATABASE, nextDay, onPhone, time } from './phone';
import { dayAgo } from './ten-years';

export const phoneData: Figure[] = [
  onPhone(
    {
      what: "Opening a phone's database with ten years in it",
      beside: 'opening the same file and reading a day',
      atMost: 5,
      plus: 5,
    },
    async ({ file }) => {
      const { closeStaleConnections, openDatabase } = await import('@/platform/sqlite');
      const { migrateLocalDb } = await import('@/db/migrate');
      return alternate(
        15,
        async () => {
          // Closing the connection is left out of the time. Opening and migrating count.
          await closeStaleConnections(DATABASE);
          return time(async () => migrateLocalDb(await openDatabase(DATABASE)));
        },
        () =>
          time(() => {
            // A new connection each time makes opening part of the baseline too.
            const database = new DatabaseSync(file);
            database.prepare(READ_DAY).get(dayAgo(0));
            database.close();
          }),
      );
    },
  ),
  onPhone(
    {
      what: 'Opening a day among ten years of them',
      beside: 'the same row read by its key',
      atMost: 5,
      plus: 5,
    },
    ({ ZvApi, plain }) =>
      alternate(
        50,
        () => time(() => ZvApi.getDiaryDate(nextDay())),
        () => time(() => plain.prepare(READ_DAY).get(nextDay())),
      ),
  ),
  onPhone(
    {
      what: 'The list of 20,000 foods, read for the first time',
      beside: 'the same rows with their nutrition parsed',
      atMost: 3,
    },
    async ({ ZvApi, plain }) => {
      const { forgetFoods } = await import('@/db/foods');
      return alternate(
        5,
        () => {
          // Foods that are still in memory would make all rounds after the first too quick.
          forgetFoods();
          return time(() => ZvApi.getFoods());
        },
        () =>
          time(() => {
            // Nutrition is stored as JSON text, so the rows are parsed here to do comparable work.
            for (const { nutrition } of plain.prepare('SELECT * FROM foods').all())
              JSON.parse(String(nutrition));
          }),
      );
    },
  ),
  onPhone(
    {
      what: 'Saving an item on a phone',
      beside: 'the same row written by its key',
      atMost: 5,
      plus: 5,
    },
    (phone) =>
      alternate(
        50,
        () => logItem(phone),
        () => {
          // nextDay() moves on with each call, so this is a different day from the one that
          // logItem() just used.
          const date = nextDay();
          // The row is read before the clock starts and written back unchanged, so only the write
          // counts. A date without a row would throw here.
          const { items } = phone.plain.prepare(READ_DAY).get(date) as { items: string };
          const write = phone.plain.prepare('UPDATE diary SET items = ? WHERE date = ?');
          return time(() => write.run(items, date));
        },
      ),
  ),
];
