/*
 * Checks what the services step turns into: the settings that are written, and the summary of
 * working and skipped services. Both start from the same kind of choice, built by `answered` on
 * top of `NOTHING`.
 */
import { expect, test } from 'vitest';
import { type CardId, reportOfServices, settingsOfServices, type Typed } from './services';

/**
 * The key of one space is deliberate: texts are trimmed, so it must count as not typed.
 */
const NOTHING: Typed = {
  offUsername: '',
  offPassword: '',
  usdaApiKey: ' ',
  mealieBaseUrl: '',
  mealieApiToken: '',
  aiProvider: 'openai',
  aiApiKey: '',
};
const ALL: CardId[] = ['off', 'usda', 'mealie', 'ai'];

const answered = (typed: Partial<Typed>, skipped: CardId[] = [], isLocked = false) => ({
  typed: { ...NOTHING, ...typed },
  skipped,
  isLocked,
});

// `toEqual` also fails on additional settings, so each row shows what is left out. With half of
// what Mealie needs, both texts are stored but `mealieEnabled` is missing.
test.each([
  ['nothing typed', answered({}), { offEnabled: true }],
  [
    'keys',
    answered({ usdaApiKey: ' key ', aiApiKey: 'secret' }),
    {
      offEnabled: true,
      usdaApiKey: 'key',
      usdaEnabled: true,
      aiApiKey: 'secret',
      aiProvider: 'openai',
      aiEnabled: true,
    },
  ],
  // An address without its token would only fail in every search.
  [
    'half of what a server needs',
    answered({ mealieBaseUrl: 'https://mealie.example.com' }),
    { offEnabled: true, mealieBaseUrl: 'https://mealie.example.com', mealieApiToken: '' },
  ],
  ['cards skipped after typing', answered({ usdaApiKey: 'key' }, ALL), { offEnabled: false }],
  ['a model of the server', answered({ aiApiKey: 'secret' }, [], true), { offEnabled: true }],
])('%s becomes settings', (_, choice, settings) =>
  expect(settingsOfServices(choice)).toEqual(settings),
);

// With a locked model, `ai` counts as configured without a key.
test.each([
  [answered({}, [], true), 'off, ai', ''],
  [answered({}, ['off', 'usda', 'mealie'], true), 'ai', 'off, USDA, mealie'],
  [answered({}, ALL), '', 'off, USDA, mealie, ai'],
])(
  'services that work are told apart from those that were skipped',
  (choice, configured, skipped) => {
    const { configured: working, skipped: left } = reportOfServices(choice);
    // Keeps the end of each text key; `USDA` has no dot and stays whole.
    const names = (keys: string[]) => keys.map((key) => key.split('.').at(-1)).join(', ');
    expect([names(working), names(left)]).toEqual([configured, skipped]);
  },
);
