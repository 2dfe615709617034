// @vitest-environment jsdom
import { flushSync, mount, unmount, type Component } from 'svelte';
import { afterEach, expect, test, vi } from 'vitest';
import { settings } from '@/app/settings';
import ColourForm from './ColourForm.svelte';
import MealNames from './MealNames.svelte';
import PushServiceStatus from './PushServiceStatus.svelte';

vi.hoisted(() =>
  Object.assign(window, { matchMedia: () => ({ matches: false, addEventListener() {} }) }),
);

const shown: Record<string, unknown>[] = [];
/**
 * Flushes after mounting, so that the effects have run when a test looks at the page.
 */
function show<Props extends Record<string, unknown>>(CustomRow: Component<Props>, props: Props) {
  shown.push(mount(CustomRow, { target: document.body, props }));
  flushSync();
}
/**
 * splice(0) empties the list as it returns it, so a test can leave early without a second unmount
 * afterwards.
 */
const leave = () => shown.splice(0).forEach((one) => void unmount(one));
// Unmounting comes first, because a row may save while it closes and would leave its value for the
// next test.
afterEach(() => {
  leave();
  localStorage.clear();
});

/**
 * An empty selector gives all inputs, in the order of the page.
 */
const fields = (selector: string) => [
  ...document.querySelectorAll<HTMLInputElement>(`input${selector}`),
];
/**
 * Sets the value and sends the event, as typing would. The event bubbles so that listeners further
 * up receive it.
 */
function type(field: HTMLInputElement, value: string) {
  field.value = value;
  field.dispatchEvent(new Event('input', { bubbles: true }));
  flushSync();
}

test('looking at the settings’ own rows changes no setting', async () => {
  const all = import.meta.glob<{ default: Component }>('./[A-Z]*.svelte');
  // Components with these endings are skipped, such as ColourForm; MealNames is kept and shown
  // without props.
  const parts = /(Row|Rows|Chips|Slider|Form|Panel)\.svelte$/;
  const names = Object.keys(all).filter((name) => !parts.test(name));
  // Guards against a pattern that finds nothing, with which the test would pass without showing a
  // row.
  expect(names.length).toBeGreaterThan(11);
  for (const name of names) show((await all[name]!()).default, {});
  leave();
  expect(Object.keys(localStorage)).toEqual([]);
});

test('a colour that was dragged to grey gets its hue back', () => {
  show(ColourForm, { onclose() {} });
  type(fields('[type=text]')[0]!, '#12ab34');
  const saturation = fields('[type=range]')[1]!;
  const after = ['0', '81'].map((value) => {
    type(saturation, value);
    return settings.accentColor.get();
  });
  // In HSL the colour has a saturation of about 81 and a lightness of about 37 percent. At
  // saturation 0 that leaves the grey 5e, which has no hue of its own. Blue may return as 33
  // instead of 34 through rounding.
  expect(after).toEqual(['#5e5e5e', '#12ab33']);
});

test('renaming a meal here doesn’t undo names that changed on another device', () => {
  show(MealNames, {});
  const dinner = fields('')[2]!;
  type(dinner, 'Supp');
  // Changes the second name while the third is being edited. Both changes have to survive.
  settings.mealNames.set(['Breakfast', 'Brunch', 'Dinner', 'Snacks']);
  flushSync();
  type(dinner, 'Supper');
  dinner.dispatchEvent(new FocusEvent('blur'));
  expect(settings.mealNames.get()).toEqual(['Breakfast', 'Brunch', 'Supper', 'Snacks']);
});

test('a name that is being typed is saved when the screen closes', () => {
  show(MealNames, {});
  type(fields('')[0]!, 'First breakfast');
  // Closes without a blur, so the saving has to come from the unmounting.
  leave();
  expect(settings.mealNames.get()[0]).toBe('First breakfast');
});

test('who is reminded by nobody reads how phones can do it', async () => {
  vi.stubGlobal('fetch', async () => Response.json({ refused: true }));
  settings.notifPushService.set('ntfy');
  show(PushServiceStatus, {});
  // Polls, because the text appears only after the answer to a request.
  const says = (text: string) =>
    vi.waitFor(() => expect(document.body.textContent).toContain(text));
  await says('phones with the app will remind you themselves');
  settings.notifLocalEnabled.set(false);
  await says('Switch on "Device Notifications"');
  vi.unstubAllGlobals();
});
