import { mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from '@photostructure/sqlite';
import { runOn } from '../dev/phone/globals';
import { Phone } from '../dev/phone/phone';
import { alternate, type Figure } from './figure';
import { DAYS, dayAgo, fill } from './ten-years';

const NAME = 'zelvora_local';

async function time(work: () => unknown): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/** A phone with ten years in it, the client's own modules, and plain SQL on the same file. */
async function open() {
  const folder = mkdtempSync(join(tmpdir(), 'zelvora-phone-'));
  const phone = new Phone(folder);
  const file = phone.sqlite.file(NAME);
  fill(file);
  runOn(phone);
  const plain = new DatabaseSync(file);
  process.on('exit', () => {
    plain.close();
    phone.close();
    rmSync(folder, { recursive: true });
  });
  const { log } = console;
  console.log = () => {};
  const { ZvApi } = await import('@/data/api');
  await ZvApi.getDiaryDate(dayAgo(0));
  console.log = log;
  return { ZvApi, file, plain };
}
type Opened = Awaited<ReturnType<typeof open>>;
let opened: Promise<Opened> | undefined;

const onPhone = (
  figure: Omit<Figure, 'unit' | 'measure'>,
  measure: (phone: Opened) => ReturnType<Figure['measure']>,
): Figure => ({ ...figure, unit: 'ms', measure: async () => measure(await (opened ??= open())) });

const DAY = 'SELECT * FROM diary WHERE user_id = 1 AND date = ?';

/** Each time another one, as nobody has opened it before. */
let ago = 0;
const nextDay = () => dayAgo((ago += 7) % DAYS);

/** Logs one more entry on days that were read before. */
async function logItem({ ZvApi }: Opened): Promise<number> {
  const date = nextDay();
  const { items, body_stats, water } = await ZvApi.getDiaryDate(date);
  const item = { uuid: crypto.randomUUID(), meal: 0, name: 'Oats', nutrition: { calories: 370 } };
  const deleted_uuids = { items: [], water: [] };
  const day = { items: [...items, item], body_stats, water, notes: '', deleted_uuids };
  return time(() => ZvApi.saveDiaryDate(date, day));
}

/** A server that takes every request, and answers when it is told to. */
async function serverThat(answers: boolean) {
  const server = createServer((_, response) => void (answers && response.end('{}')));
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  server.unref();
  const address = server.address();
  return `http://127.0.0.1:${typeof address === 'object' && address?.port}`;
}

export const phoneData: Figure[] = [
  onPhone(
    {
      what: "Opening a phone's database with ten years in it",
      beside: 'opening the same file and reading a day',
      atMost: 5,
      plus: 20,
    },
    async ({ file }) => {
      const { closeStaleConnections, openDatabase } = await import('@/platform/sqlite');
      const { migrateLocalDb } = await import('@/db/migrate');
      return alternate(
        15,
        async () => {
          await closeStaleConnections(NAME);
          return time(async () => migrateLocalDb(await openDatabase(NAME)));
        },
        () =>
          time(() => {
            const database = new DatabaseSync(file);
            database.prepare(DAY).get(dayAgo(0));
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
      plus: 20,
    },
    ({ ZvApi, plain }) =>
      alternate(
        50,
        () => time(() => ZvApi.getDiaryDate(nextDay())),
        () => time(() => plain.prepare(DAY).get(nextDay())),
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
          forgetFoods();
          return time(() => ZvApi.getFoods());
        },
        () =>
          time(() => {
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
      plus: 20,
    },
    (phone) =>
      alternate(
        50,
        () => logItem(phone),
        () => {
          const date = nextDay();
          const { items } = phone.plain.prepare(DAY).get(date) as { items: string };
          const write = phone.plain.prepare('UPDATE diary SET items = ? WHERE date = ?');
          return time(() => write.run(items, date));
        },
      ),
  ),
  onPhone(
    {
      what: 'Saving an item on a phone while its server hangs',
      beside: 'the same with a server that answers',
      atMost: 1.2,
    },
    async (phone) => {
      const [hanging, answering] = await Promise.all([serverThat(false), serverThat(true)]);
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
