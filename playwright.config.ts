import { availableParallelism } from 'node:os';
import { defineConfig } from '@playwright/test';

const { CHROMIUM, CHROMIUM_SHELL, CI, RESULTS_DIR } = process.env;
const args = ['--disable-background-networking', '--disable-component-update', '--disable-sync'];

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
    {
      name: 'journeys',
      grepInvert: /@whole-browser/,
      use: { launchOptions: { executablePath: CHROMIUM_SHELL || undefined, args } },
    },
    {
      name: 'whole browser',
      grep: /@whole-browser/,
      use: {
        channel: CHROMIUM ? undefined : 'chromium',
        launchOptions: { executablePath: CHROMIUM || undefined, args },
      },
    },
  ],
});
