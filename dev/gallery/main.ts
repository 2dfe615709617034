import { mount } from 'svelte';
import { startSettings } from '@/app/settings';
import '@/styles/base.css';
import Gallery from './Gallery.svelte';
import { kit } from './kit';

Object.assign(globalThis, { kit });
await startSettings();
mount(Gallery, { target: document.getElementById('app')! });
