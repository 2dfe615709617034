/*
 * Runs a phone against a real test server and clears all data twice: the first attempt is refused
 * and must keep the phone's food, the second must empty both sides but leave the setting.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { startPhone } from '../../../../dev/phone/in-process';
import { openWindowOn } from '../../../../dev/phone/window';
import { serve } from '../../../../tests/support/serve';

const date = '2024-03-01';

test('cleared data is gone on the phone and on the server, except for the settings', async () => {
  const { anybody: there, faults, stop } = await serve();
  onTestFinished(stop);
  vi.spyOn(console, 'log').mockReturnValue();
  openWindowOn(startPhone().phone);
  localStorage.setItem('zv:serverUrl', there.url);
  // Imported only now, because static imports would be evaluated before the window and the
  // server's address are in place.
  const { ZvApi } = await import('@/data/api');
  const { dbSaveDiaryDate, dbUpsertSetting } = await import('@/db');
  await dbSaveDiaryDate(date, { items: [{ uuid: 'a', meal: 0, name: 'a', nutrition: {} }] });
  await ZvApi.createFood({ name: 'Oats', nutrition: {} });
  // Written straight to the database, so it is on the server at the end only if `clearData` sends
  // waiting settings before it deletes.
  await dbUpsertSetting('energyUnit', 'kJ');
  faults.answer('DELETE /api/data', 503, { error: 'Not now' }, 1);
  await expect(ZvApi.del('/api/data')).rejects.toThrow('Not now');
  expect(await ZvApi.getFoods()).toHaveLength(1);

  await ZvApi.del('/api/data');
  expect([await ZvApi.getFoods(), await ZvApi.getAllDiary()]).toEqual([[], []]);
  expect([await there.get('/foods'), await there.get('/diary')]).toEqual([[], []]);
  expect(await there.get('/settings')).toEqual({ energyUnit: 'kJ' });
});
