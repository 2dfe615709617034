// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';

// Both lengths are needed: es, it-CH and pl leave four digits together and group only from five.
test.each([
  ['en-GB', '1,500', '15,000'],
  ['en-DE', '1.500', '15.000'],
  ['en-SE', '1\u00a0500', '15\u00a0000'],
  ['de', '1.500', '15.000'],
  ['es', '1500', '15.000'],
  ['de-CH', "1'500", "15'000"],
  ['it-CH', '1500', "15'000"],
  ['es-PE', '1,500', '15,000'],
  ['es-AR', '1.500', '15.000'],
  ['pl', '1500', '15\u00a0000'],
])('in %s 1500 is %s from the first start on', async (language, four, five) => {
  vi.spyOn(navigator, 'language', 'get').mockReturnValue(language);
  for (const _ of ['first start', 'next start']) {
    // Importing anew drops what the modules hold in memory but keeps the page's storage, as a
    // restart does.
    vi.resetModules();
    const { energyText } = await import('./energy');
    expect([energyText(1500, 'kcal'), energyText(-15_000, 'kcal')]).toEqual([four, `-${five}`]);
  }
});
