/*
 * Times restoring a JSON file of foods through the app against inserting the same rows directly.
 * Both turns start by emptying the table, outside the measured time, so neither meets rows that
 * the other left.
 */
import { alternate } from './figure';
import { onPhone, time } from './phone';
import { insert } from './sync';
import { foods } from './ten-years';

export const restoring = onPhone(
  {
    what: 'A file with 20,000 foods restored on a phone alone',
    beside: 'the same rows inserted in batches',
    atMost: 5,
  },
  async (phone) => {
    const { ZvApi, plain } = phone;
    const { forgetFoods } = await import('@/db/foods');
    const rows = foods();
    const created_at = '2026-03-05T12:00:00.000Z';
    const file = JSON.stringify({ foodList: rows.map((food) => ({ ...food, created_at })) });
    const empty = () => {
      plain.exec('DELETE FROM foods');
      forgetFoods();
    };
    return alternate(
      5,
      () => {
        empty();
        // Parsing the file is part of the restore, so it is timed too.
        return time(() => ZvApi.importData(JSON.parse(file)));
      },
      () => {
        empty();
        return time(() => insert(phone, { foods: rows }));
      },
    );
  },
);
