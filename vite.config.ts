import { fileURLToPath } from 'node:url';
import { svelte } from '@sveltejs/vite-plugin-svelte';
import { defineConfig } from 'vitest/config';
import { fonts } from './tools/fonts.ts';
import { texts } from './tools/texts.ts';
import { vendor } from './tools/vendor.ts';
import { worker } from './tools/worker.ts';

const src = fileURLToPath(new URL('./src', import.meta.url));

export default defineConfig({
  base: './',
  plugins: [texts(), svelte(), fonts(), vendor(), worker()],
  resolve: {
    alias: { '@': src },
    // Components under test mount in a browser-like page, not on a server.
    ...(process.env.VITEST ? { conditions: ['browser'] } : {}),
  },
  build: {
    target: 'es2022',
    sourcemap: true,
    chunkSizeWarningLimit: 900,
    // One small stylesheet is there sooner than one more request for each part of a screen.
    cssCodeSplit: false,
    rolldownOptions: { checks: { pluginTimings: false } },
  },
  test: {
    include: ['{src,server,dev,tests,tools}/**/*.test.ts'],
    environment: 'node',
    restoreMocks: true,
    silent: 'passed-only',
    // The first test of a file waits for its imports, which take long on a busy machine.
    testTimeout: 20_000,
    // Tests with real clocks may stumble on a machine that stalls; the list shows which did.
    retry: process.env.CI ? 1 : 0,
  },
});
