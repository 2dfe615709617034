import { mount } from 'svelte';
import { startSettings } from '@/app/settings';
import '@/styles/base.css';
import Gallery from './Gallery.svelte';

await startSettings();
mount(Gallery, { target: document.getElementById('app')! });
