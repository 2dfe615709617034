// @vitest-environment jsdom
import { flushSync, mount, unmount } from 'svelte';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { FoodService } from './food-services';
import ServiceFields from './ServiceFields.svelte';

test.each([true, false])('removing a key ends its test, also if that has failed', async (works) => {
  // Replaced when the service is tested, so that the test below decides when the answer comes.
  let answer = () => {};
  const service: FoodService = {
    name: 'USDA',
    fields: [
      {
        key: 'usdaApiKey',
        label: 'wizard_deep.api_key_ph',
        placeholder: 'wizard_deep.usda_key_ph',
      },
    ],
    advice: 'connection_test.check_key',
    test: vi.fn(
      () =>
        new Promise<string>((resolve, reject) => {
          answer = () => (works ? resolve('Connected') : reject(new Error('Wrong key')));
        }),
    ),
  };
  const fields = mount(ServiceFields, { target: document.body, props: { service } });
  // The next round looks for the first input in the same body, so this one must be gone by then.
  onTestFinished(() => unmount(fields));
  flushSync();
  const field = document.querySelector('input')!;
  const type = (text: string) => {
    field.value = text;
    field.dispatchEvent(new Event('input', { bubbles: true }));
    field.dispatchEvent(new Event('blur'));
    flushSync();
  };
  type('key');
  expect(document.body.textContent).toContain('Testing connection…');
  if (!works) {
    answer();
    await vi.waitFor(() => expect(document.body.textContent).toContain('Not connected'));
  }
  // With a working key, the test is still waiting for its answer when the key is removed. In the
  // other round it has failed before.
  type('');
  answer();
  // Lets the callbacks of the promise run first, so that flushSync draws what they have changed.
  await Promise.resolve();
  flushSync();
  expect(document.body.textContent).not.toContain('Testing');
});
