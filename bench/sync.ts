/*
 * Times how a phone gets on with its server: a first pull, opening a day or logging an item during
 * one, and saving while the server hangs. Each figure sets a value beside a baseline from the same
 * phone. The servers run in this process on free local ports, and the app is pointed at them
 * through `zv:serverUrl` in `localStorage`. The server's answer, the plain inserts and the
 * emptying all use `TABLES`, so both sides of the first figure deal with the same rows.
 */
import { createServer } from 'node:http';
import { pause } from '@/platform/pause';
import { alternate, median, type Figure } from './figure';
import { logItem, nextDay, onPhone, time, type OpenedPhone } from './phone';
import { foods, readings } from './ten-years';

/** A server that gives the same answer to every request, or none. */
async function serverThat(answer?: string) {
  // Without an answer the response is never ended, so the request stays open.
  const server = createServer((_, response) => void (answer && response.end(answer)));
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  // Nothing closes the server, so it must not keep the process alive.
  server.unref();
  const address = server.address();
  return `http://127.0.0.1:${typeof address === 'object' && address?.port}`;
}

const ROWS = 500;
const TABLES = { foods: foods(), wellness_data: readings() };

/**
 * Deletes all foods and readings from the phone, so that it has to fetch them again. Its days stay.
 */
function empty({ plain }: OpenedPhone): void {
  for (const table of [...Object.keys(TABLES), 'sync_meta']) plain.exec(`DELETE FROM ${table}`);
}

async function pull() {
  const { inTask } = await import('@/data/sync/task');
  const { pullChanges } = await import('@/data/sync/pull');
  return inTask(pullChanges);
}

/** Inserts the same rows with plain SQL, as the baseline. */
export function insert({ plain }: OpenedPhone, tables: Record<string, object[]> = TABLES): void {
  for (const [table, rows] of Object.entries(tables)) {
    // The first row sets the columns, so all rows need the same keys in the same order, and an
    // empty list throws here.
    const columns = Object.keys(rows[0]!);
    const one = plain.prepare(
      `INSERT INTO ${table} (${columns}) VALUES (${columns.map(() => '?')})`,
    );
    // One transaction holds up to 500 rows: 40 of them for the foods, 200 for the readings.
    for (let from = 0; from < rows.length; from += ROWS) {
      plain.exec('BEGIN');
      for (const row of rows.slice(from, from + ROWS))
        one.run(
          ...Object.values(row).map((value) =>
            typeof value === 'object' ? JSON.stringify(value) : value,
          ),
        );
      plain.exec('COMMIT');
    }
  }
}

/** Delays every message to the phone's plugins, long messages more than short ones. */
function slowDown({ device }: OpenedPhone): () => void {
  const call = device.call.bind(device);
  device.call = async (asked, answer) => {
    // Answers are held back until the call and the pause are over, then passed on in order.
    // Options of 4,000 characters make a pause of 2 + 10 = 12.
    const said: string[] = [];
    await call(asked, (json) => void said.push(json));
    await pause(2 + JSON.stringify(asked.options).length / 400);
    for (const json of said) answer(json);
  };
  // Deleting the device's own property uncovers the inherited `call` again.
  return () => void Reflect.deleteProperty(device, 'call');
}

const withAll = async (
  work: (phone: OpenedPhone) => ReturnType<Figure['measure']>,
  phone: OpenedPhone,
) => {
  const { foods, wellness_data: wellness } = TABLES;
  const server_time = '2027-01-01T00:00:00.000+00:00';
  const url = await serverThat(JSON.stringify({ foods, wellness, server_time }));
  localStorage.setItem('zv:serverUrl', url);
  const result = await work(phone);
  localStorage.removeItem('zv:serverUrl');
  return result;
};

export const syncing: Figure[] = [
  onPhone(
    {
      what: 'First pull of 20,000 foods and 100,000 readings',
      beside: 'the same rows inserted in batches',
      atMost: 3,
    },
    (phone) =>
      withAll(
        () =>
          alternate(
            3,
            () => {
              empty(phone);
              return time(pull);
            },
            () => {
              empty(phone);
              return time(() => insert(phone));
            },
          ),
        phone,
      ),
  ),
  onPhone(
    {
      what: 'Opening a day while that pull runs',
      beside: 'the same while nothing runs',
      atMost: 5,
      plus: 5,
    },
    (phone) =>
      withAll(async ({ ZvApi }) => {
        const open = () => time(() => ZvApi.getDiaryDate(nextDay()));
        const during: number[] = [];
        const after: number[] = [];
        empty(phone);
        let runs = true;
        const pulling = pull().finally(() => (runs = false));
        // `runs` turns false once the pull settles, so at least one day is opened while it is
        // still true.
        while (runs) during.push(await open());
        await pulling;
        // As many openings as during the pull, so that both medians rest on equally many times.
        for (const _ of during) after.push(await open());
        return { value: median(during), baseline: median(after) };
      }, phone),
  ),
  onPhone(
    {
      what: 'Logging an item on a slow phone during its first pull',
      beside: 'the same while nothing runs',
      atMost: 1,
      plus: 100,
    },
    (phone) =>
      withAll(async () => {
        async function logSome() {
          const times: number[] = [];
          for (let item = 0; item < 30; item++) {
            // The pauses grow from 100 to 390, which spreads the 30 items over different moments
            // of the pull.
            await pause(100 + 10 * item);
            times.push(await time(() => logItem(phone)));
          }
          return median(times);
        }
        const hurry = slowDown(phone);
        const baseline = await logSome();
        empty(phone);
        const pulling = pull();
        // The phone is fast again as soon as the logging ends, even if it fails, so the rest of
        // the pull isn't slowed.
        const value = await logSome().finally(hurry);
        await pulling;
        return { value, baseline };
      }, phone),
  ),
  onPhone(
    {
      what: 'Saving an item on a phone while its server hangs',
      beside: 'the same with a server that answers',
      atMost: 1.2,
    },
    async (phone) => {
      const [hanging, answering] = await Promise.all([serverThat(), serverThat('{}')]);
      // Both kinds of save share one setting, so each sets its own address first.
      const saveWith = (url: string) => () => {
        localStorage.setItem('zv:serverUrl', url);
        return logItem(phone);
      };
      const result = await alternate(100, saveWith(hanging), saveWith(answering));
      localStorage.removeItem('zv:serverUrl');
      return result;
    },
  ),
];
