import { resolve } from 'node:path';
import type { Plugin } from 'vite';
import { VitePWA } from 'vite-plugin-pwa';
import { inBatches } from './batches.ts';

const icon = (size: number, purpose: 'any' | 'maskable') => ({
  src: `icons/icon-${size}.png`,
  sizes: `${size}x${size}`,
  type: 'image/png',
  purpose,
});

/**
 * The plugin builds the worker separately. It prints a lot, and uses an option under its old name.
 */
const quietly: Plugin = {
  name: 'zelvora:worker-build',
  config({ build }) {
    const output = build?.rollupOptions?.output;
    if (!output || Array.isArray(output)) return;
    delete output.inlineDynamicImports;
    output.codeSplitting = false;
    return { logLevel: 'warn' };
  },
};

/**
 * Makes what a browser needs to install the app: the worker with the list of all files to keep, and
 * the manifest.
 */
export function worker(): Plugin[] {
  let folder = '';
  const findFolder: Plugin = {
    name: 'zelvora:worker-folder',
    configResolved({ root, build }) {
      folder = resolve(root, build.outDir);
    },
  };
  const app = VitePWA({
    strategies: 'injectManifest',
    srcDir: 'src',
    filename: 'worker.ts',
    registerType: 'prompt',
    injectRegister: null,
    includeManifestIcons: false,
    // A proxy before the server may demand its cookie for the manifest, too.
    useCredentials: true,
    injectManifest: {
      buildPlugins: { vite: [quietly] },
      globPatterns: [
        '{index,offline}.html',
        'help/**/*.{html,css}',
        'fonts/*.{css,woff2}',
        'assets/*.{js,css}',
        'icons/{icon-192,icon-512,logo}.png',
        'vendor/emoji-*.json',
      ],
      manifestTransforms: [async (files) => ({ manifest: await inBatches(folder, files) })],
    },
    manifest: {
      name: 'Zelvora',
      short_name: 'Zelvora',
      description: 'Kivo Every Bite — Personal Nutrition Tracker',
      start_url: './',
      scope: './',
      display: 'standalone',
      background_color: '#0A0B0F',
      theme_color: '#0A0B0F',
      lang: 'en',
      orientation: 'portrait-primary',
      icons: [192, 512].flatMap((size) => [icon(size, 'any'), icon(size, 'maskable')]),
    },
  });
  return [findFolder, ...app];
}
