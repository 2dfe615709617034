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
  // Generous: a busy machine is slow, and only a failure waits that long.
  timeout: 60_000,
  expect: { timeout: 10_000 },
  use: {
    viewport: { width: 390, height: 844 },
    hasTouch: true,
    // It would answer in place of the server; the journeys that are about it allow it.
    serviceWorkers: 'block',
    // Recording costs a quarter of the time: `npm run journeys -- NAME --trace on` asks for it.
    trace: 'off',
    // Nobody watches; a journey about motion asks for it.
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
