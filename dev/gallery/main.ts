/*
 * Makes `kit` global, then waits for the settings and all texts before it mounts the gallery.
 */
import { mount } from 'svelte';
import { startSettings } from '@/app/settings';
import { allTexts } from '@/i18n';
import '@/styles/base.css';
import Gallery from './Gallery.svelte';
import { kit } from './kit';

Object.assign(globalThis, { kit });
await startSettings();
await allTexts();
mount(Gallery, { target: document.getElementById('app')! });
