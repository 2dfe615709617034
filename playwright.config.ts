import { defineConfig } from '@playwright/test';

export default defineConfig({
  testDir: 'tests',
  testMatch: '*.spec.ts',
  outputDir: process.env.RESULTS_DIR ?? 'test-results',
  fullyParallel: true,
  forbidOnly: !!process.env.CI,
  reporter: 'list',
  // A journey that passes only at the second try is listed as flaky.
  retries: process.env.CI ? 1 : 0,
  // Generous: a busy machine is slow, and only a failure waits that long.
  timeout: 60_000,
  expect: { timeout: 10_000 },
  use: {
    viewport: { width: 390, height: 844 },
    hasTouch: true,
    // It would answer in place of the server; the journeys that are about it allow it.
    serviceWorkers: 'block',
    // Recording costs a quarter of the time: in CI only what fails is recorded, when it is tried again.
    trace: process.env.CI ? 'on-first-retry' : 'retain-on-failure',
    launchOptions: {
      executablePath: process.env.CHROMIUM || undefined,
      args: ['--disable-background-networking', '--disable-component-update', '--disable-sync'],
    },
  },
});
