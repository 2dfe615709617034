import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from '@photostructure/sqlite';
import { noChange } from '@/domain/merge-day';
import { runOn } from '../dev/phone/globals';
import { Phone } from '../dev/phone/phone';
import type { Figure } from './figure';
import { DAYS, dayAgo, fillWithTenYears } from './ten-years';

export const DATABASE = 'zelvora_local';

export async function time(work: () => unknown): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/**
 * Opens a phone with the data of ten years, the client's own modules, and plain SQL on the same
 * file.
 */
async function open() {
  const folder = mkdtempSync(join(tmpdir(), 'zelvora-phone-'));
  const phone = new Phone(folder);
  const file = phone.sqlite.file(DATABASE);
  fillWithTenYears(file);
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
  return { ZvApi, device: phone, file, plain };
}
export type OpenedPhone = Awaited<ReturnType<typeof open>>;
let opened: Promise<OpenedPhone> | undefined;

export const onPhone = (
  figure: Omit<Figure, 'unit' | 'measure'>,
  measure: (phone: OpenedPhone) => ReturnType<Figure['measure']>,
): Figure => ({ ...figure, unit: 'ms', measure: async () => measure(await (opened ??= open())) });

export const READ_DAY = 'SELECT * FROM diary WHERE user_id = 1 AND date = ?';

/** Each round opens another day, because a day that was opened before is quicker. */
let ago = 0;
export const nextDay = () => dayAgo((ago += 7) % DAYS);

/** Logs one more entry on days that were read before. */
export async function logItem({ ZvApi }: OpenedPhone): Promise<number> {
  const date = nextDay();
  const before = await ZvApi.getDiaryDate(date);
  const item = { uuid: crypto.randomUUID(), meal: 0, name: 'Oats', nutrition: { calories: 370 } };
  const items = [...before.items, item];
  const day = { ...noChange(), ...before, items, notes: '' };
  return time(() => ZvApi.saveDiaryDate(date, day));
}
