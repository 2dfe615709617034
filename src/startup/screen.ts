import { mount, tick } from 'svelte';
import App from '../App.svelte';

export async function showApp(): Promise<void> {
  mount(App, { target: document.getElementById('app')! });
  await tick();
}
