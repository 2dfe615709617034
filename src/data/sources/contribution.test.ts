import { expect, onTestFinished, test } from 'vitest';
import { startPhone } from '../../../dev/phone/in-process';
import { openWindowOn } from '../../../dev/phone/window';
import { serveServices } from '../../../dev/services';
import { CONTRIBUTOR } from '../../../dev/services/open-food-facts';
import { TOO_MANY } from '../../../dev/services/too-many';
import { Faults } from '../../../tests/support/faults';

test('a shared product can be found afterwards, and the password is in no address', async () => {
  const faults = new Faults();
  const { addresses, close } = await serveServices(0, faults);
  onTestFinished(close);
  openWindowOn(startPhone().phone);
  window.__ZV_CONFIG__ = { services: addresses };
  // These imports wait until the window and the addresses are set, so that the modules find both
  // even if they read them while loading.
  const { settings } = await import('@/app/settings');
  const off = await import('./open-food-facts');

  const food = { name: 'Plum Cake', barcode: '4000000000006', nutrition: { calories: 250 } };
  await expect(off.contributeToOff(food)).rejects.toThrow(
    'add your Open Food Facts username and password',
  );
  settings.offUsername.set(CONTRIBUTOR.user_id);
  settings.offPassword.set('wrong');
  await expect(off.contributeToOff(food)).rejects.toThrow('incorrect user name or password');
  settings.offPassword.set(CONTRIBUTOR.password);
  await off.contributeToOff(food, new Blob(['picture']));
  expect(await off.lookupBarcode(food.barcode)).toMatchObject({ name: 'Plum Cake' });
  // By now the right password has been used, so the recorded paths would show it if it were part
  // of an address.
  expect(faults.requests.map(({ path }) => path).join()).not.toContain(CONTRIBUTOR.password);

  // The credentials are still right here, so this refusal comes from the prepared answer alone.
  faults.answer('POST /off/*', ...TOO_MANY.openFoodFacts());
  await expect(off.contributeToOff(food)).rejects.toThrow('Try again in 1 min.');
});
