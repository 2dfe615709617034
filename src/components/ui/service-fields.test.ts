// @vitest-environment jsdom
import { flushSync, mount, unmount } from 'svelte';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { FoodService } from './food-services';
import ServiceFields from './ServiceFields.svelte';

test('removing a key while it is tested ends the test', async () => {
  let answer = (_: string) => {};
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
    test: vi.fn(() => new Promise<string>((resolve) => (answer = resolve))),
  };
  const fields = mount(ServiceFields, { target: document.body, props: { service } });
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
  type('');
  answer('Connected');
  await Promise.resolve();
  flushSync();
  expect(document.body.textContent).not.toContain('Testing connection…');
});
