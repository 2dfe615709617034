/*
 * Sets up how Vite serves and builds the page. The module tests merge this configuration into
 * theirs, so a change to the alias or plugins reaches them, too.
 */
import { fileURLToPath } from 'node:url';
import { svelte } from '@sveltejs/vite-plugin-svelte';
import { defineConfig } from 'vite';
import { compiledEarly } from './tools/compiled-early.ts';
import { fonts } from './tools/fonts.ts';
import { imports } from './tools/imports.ts';
import { notices } from './tools/notices.ts';
import { packed } from './tools/packed.ts';
import { stylesheets } from './tools/styles.ts';
import { texts } from './tools/texts.ts';
import { vendor } from './tools/vendor.ts';
import { worker } from './tools/worker.ts';

/**
 * Makes `@/domain/dates` mean `src/domain/dates`, whatever folder the command starts in.
 */
const src = fileURLToPath(new URL('./src', import.meta.url));

/**
 * `stylesheets` splits just the first CSS file it finds under `assets/`, so it relies on
 * `cssCodeSplit: false`.
 */
export default defineConfig({
  base: './',
  plugins: [
    texts(),
    svelte(),
    imports(),
    fonts(),
    vendor(),
    stylesheets(),
    compiledEarly(),
    notices('help/licences.html', ['src/worker.ts']),
    worker(),
    packed(),
  ],
  resolve: { alias: { '@': src } },
  build: {
    target: 'es2022',
    sourcemap: true,
    chunkSizeWarningLimit: 900,
    // A stylesheet for each part of a screen would cost a request each. `stylesheets` makes two of
    // this one.
    cssCodeSplit: false,
    rolldownOptions: { checks: { pluginTimings: false } },
  },
});
