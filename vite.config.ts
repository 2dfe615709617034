import { fileURLToPath } from 'node:url';
import { svelte } from '@sveltejs/vite-plugin-svelte';
import { defineConfig } from 'vite';
import { fonts } from './tools/fonts.ts';
import { texts } from './tools/texts.ts';
import { vendor } from './tools/vendor.ts';
import { worker } from './tools/worker.ts';

const src = fileURLToPath(new URL('./src', import.meta.url));

export default defineConfig({
  base: './',
  plugins: [texts(), svelte(), fonts(), vendor(), worker()],
  resolve: { alias: { '@': src } },
  build: {
    target: 'es2022',
    sourcemap: true,
    chunkSizeWarningLimit: 900,
    // One small stylesheet is there sooner than one more request for each part of a screen.
    cssCodeSplit: false,
    rolldownOptions: { checks: { pluginTimings: false } },
  },
});
