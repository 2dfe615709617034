/*
 * Runs the permission requests against a simulated phone, whose known types and consent each test
 * sets. It records what was asked for, and which pages were opened.
 */
import { expect, test } from 'vitest';
import { startPhone } from '../../../../dev/phone/in-process';

async function open() {
  const { phone } = startPhone();
  const { requestPermissions } = await import('.');
  const told: object[] = [];
  phone.tell = (news) => void told.push(news);
  return { health: phone.healthConnect, requestPermissions, told };
}

test('a phone that lacks some types of health data is still asked for the others', async () => {
  const { health, requestPermissions, told } = await open();
  health.unknown = ['Vo2Max', 'BoneMass'];
  health.allows = (type) => type !== 'Weight';
  const { read } = await requestPermissions();
  // Of 20 types, two are unknown to the phone and one is denied, which leaves 17.
  expect(read).toHaveLength(17);
  expect(read).not.toContain('Weight');
  const before = health.asked.length;
  health.unknown = [];
  health.allows = () => true;
  expect((await requestPermissions()).read).toHaveLength(20);
  // The second round asks for just the three missing types, in a single request.
  expect(health.asked.slice(before)).toEqual([['Weight', 'BoneMass', 'Vo2Max']]);
  await requestPermissions();
  // With all types granted, a further call asks for nothing.
  expect(health.asked).toHaveLength(before + 1);
  expect(told).toEqual([]);
});

test('if the person allows no health data, the phone’s own settings for it open', async () => {
  const { health, requestPermissions, told } = await open();
  health.allows = () => false;
  // An empty list of readable types is what makes the page open.
  expect(await requestPermissions()).toEqual({ read: [], write: [] });
  expect(told).toEqual([
    { browser: expect.stringContaining('com.google.android.apps.healthdata') },
  ]);
});
