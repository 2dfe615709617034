// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';

test.each([
  ['en-GB', '1,500', '1,500', '15,000'],
  ['de', '1.500', '1.500', '15.000'],
  ['es', '1500', '1500', '15.000'],
  ['de-CH', "1'500", "1'500", "15'000"],
  ['it-CH', '1500', '1500', "15'000"],
  ['es-PE', '1,500', '1,500', '15,000'],
  ['es-AR', '1.500', '1.500', '15.000'],
  ['pl', '1\u202f500', '1500', '15\u00a0000'],
])('in %s 1500 is %s, soon %s, and stays so', async (language, atFirst, four, five) => {
  vi.useFakeTimers();
  vi.spyOn(navigator, 'language', 'get').mockReturnValue(language);
  const start = async () => {
    vi.resetModules();
    const { learnDigits } = await import('@/i18n/digits.svelte');
    learnDigits();
    return (await import('./energy')).energyText;
  };
  const energyText = await start();
  expect(energyText(1500, 'kcal')).toBe(atFirst);
  vi.advanceTimersByTime(5000);
  expect([energyText(1500, 'kcal'), energyText(-15_000, 'kcal')]).toEqual([four, `-${five}`]);
  expect((await start())(1500, 'kcal')).toBe(four);
  vi.useRealTimers();
});
