// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { applyAccentColor, applyAppearance, followColourScheme } from './theme';
import { settings } from './stores';

let night = true;
const listeners: (() => void)[] = [];
// jsdom has no `matchMedia`. The getter reads `night` at the moment of asking, so a test can
// switch the device's theme.
vi.stubGlobal('matchMedia', () => ({
  get matches() {
    return night;
  },
  addEventListener: (_type: string, run: () => void) => listeners.push(run),
}));
// `paintFrame` silently does nothing without this element.
document.head.innerHTML = '<meta id="theme-color-meta" content="">';

const root = document.documentElement;
const frame = () => document.getElementById('theme-color-meta')!.getAttribute('content');
const variable = (name: string) => root.style.getPropertyValue(name);

// Has to run before the accent tests: the module remembers the last accent, whose colour would
// replace the page colours expected here.
test('the theme is the chosen one, or else that of the device', () => {
  followColourScheme();
  const change = (dark: boolean) => {
    night = dark;
    for (const run of listeners) run();
    return root.dataset.theme;
  };
  applyAppearance('system');
  expect([root.dataset.theme, frame()]).toEqual(['dark', '#0A0B0F']);
  expect([change(false), frame()]).toEqual(['light', '#F5F7FA']);
  applyAppearance('dark');
  expect([change(true), change(false)]).toEqual(['dark', 'dark']);
  expect(settings.appearance.get()).toBe('dark');
});

test('on paper the dark theme is light', () => {
  followColourScheme();
  applyAppearance('dark');
  const after = (event: string) => {
    dispatchEvent(new Event(event));
    return root.dataset.theme;
  };
  expect([after('beforeprint'), after('afterprint')]).toEqual(['light', 'dark']);
});

// In a grey all channels are equal, so luminance is one channel divided by 255. `8d` is 141, about
// 0.553 and above the limit of 0.55; `8C` is 140, about 0.549 and below it.
test.each([
  ['#8d8d8d', '#0A0B0F'],
  ['#8C8C8C', '#FFFFFF'],
])('words on %s are %s', (accent, words) => {
  applyAccentColor(accent);
  expect(variable('--accent-text')).toBe(words);
});

test('an accent is either a colour or a name from the stylesheet', () => {
  applyAccentColor('#FF8000');
  expect(variable('--own-accent')).toBe('#FF8000');
  applyAccentColor('blue');
  expect([variable('--accent'), root.dataset.accent, frame()]).toEqual(['', 'blue', '#4FC3F7']);
  applyAppearance('light');
  // A named accent gives the frame the same colour in both themes.
  expect(frame()).toBe('#4FC3F7');
  applyAccentColor('mint');
  expect([root.dataset.accent, settings.accentColor.get()]).toEqual([undefined, 'mint']);
});
