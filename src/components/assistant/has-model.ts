import { derived } from 'svelte/store';
import { envLocks, settings } from '@/app/settings';
import { isRunAtHome } from '@/assistant';

/** Whether a language model can be asked. One that somebody runs at home may need no key. */
export const hasModel = derived(
  [envLocks, settings.aiApiKey, settings.aiProvider],
  ([locks, key, provider]) => locks.ai || !!key || isRunAtHome(provider),
);
