import { availableParallelism } from 'node:os';
import { defineConfig, type Project } from '@playwright/test';

const { CHROMIUM, CHROMIUM_SHELL, FIREFOX, FIREFOX_JOURNEYS, WEBKIT } = process.env;
const { CI, RESULTS_DIR } = process.env;
const args = ['--disable-background-networking', '--disable-component-update', '--disable-sync'];

const light = { launchOptions: { executablePath: CHROMIUM_SHELL || undefined, args } };

const firefox: Project = {
  name: 'firefox',
  testMatch: FIREFOX_JOURNEYS,
  grepInvert: /@whole-browser|@scrollbars|@webkit|@chromium/,
  use: {
    browserName: 'firefox',
    channel: FIREFOX ? 'moz-firefox' : undefined,
    launchOptions: {
      executablePath: FIREFOX || undefined,
      // Firefox doesn't listen to `reducedMotion` and `hasTouch`. Without a window it has no pointer at all.
      firefoxUserPrefs: {
        'ui.prefersReducedMotion': 1,
        'ui.primaryPointerCapabilities': 1,
        'ui.allPointerCapabilities': 1,
      },
    },
  },
};

export default defineConfig({
  testDir: 'tests',
  testMatch: '*.spec.ts',
  outputDir: RESULTS_DIR ?? 'test-results',
  fullyParallel: true,
  workers: availableParallelism(),
  forbidOnly: !!CI,
  reporter: 'list',
  // A journey that passes only at the second try is listed as flaky.
  retries: CI ? 1 : 0,
  // These times are long, because a busy machine is slow. Only a failure takes that long.
  timeout: 60_000,
  expect: { timeout: 10_000 },
  use: {
    viewport: { width: 390, height: 844 },
    hasTouch: true,
    // The service worker would answer in place of the server. Journeys about the worker allow it.
    serviceWorkers: 'block',
    // Recording costs a quarter of the time: `npm run journeys -- NAME --trace on` asks for it.
    trace: 'off',
    // Nobody sees the animations. A journey about them asks for them.
    contextOptions: { reducedMotion: 'reduce' },
  },
  projects: [
    // These two are here if somebody has asked for them, and the machine has them. They begin first, because
    // each has one long journey.
    ...(FIREFOX === undefined ? [] : [firefox]),
    ...(WEBKIT === undefined ? [] : [{ name: 'webkit', grep: /@webkit/, use: light }]),
    {
      name: 'journeys',
      grepInvert: /@whole-browser|@scrollbars|@webkit/,
      use: light,
    },
    {
      name: 'whole browser',
      grep: /@whole-browser/,
      use: {
        channel: CHROMIUM ? undefined : 'chromium',
        launchOptions: { executablePath: CHROMIUM || undefined, args },
      },
    },
    {
      // Everywhere else the browser hides its scrollbars, which take room on most computers.
      name: 'scrollbars',
      grep: /@scrollbars/,
      use: {
        launchOptions: { ...light.launchOptions, ignoreDefaultArgs: ['--hide-scrollbars'] },
      },
    },
  ],
});
