/*
 * Checks that a photo which can't be uploaded doesn't keep the records that use it from the
 * server. The same course runs with three kinds of trouble at the upload route, until `heal` ends
 * it.
 */
import { get } from 'svelte/store';
import { expect, test, vi } from 'vitest';
import type { Faults } from '../../../tests/support/faults';
import { startBrowser } from '../../../tests/support/signed-in';

const DATE = '2026-03-05';

test.each<[string, (faults: Faults) => () => void]>([
  ['a full disk', (faults) => faults.answer('POST /api/upload', 500, '<h1>No space left</h1>')],
  ['a sign-in page', (faults) => faults.answer('POST /api/upload', 200, '<h1>Who are you?</h1>')],
  ['no answer', (faults) => faults.hold('POST /api/upload')],
])(
  'if something before the server has only %s for photos, days and foods are sent, and they follow',
  async (_, trouble) => {
    const { ann, faults, ZvApi, addDiaryItem, flushOutbox, pendingCount } = await startBrowser();
    const { offlineState } = await import('.');
    const { toasts } = await import('@/app/notices');
    const heal = trouble(faults);
    const photo = new File(['GIF89a of soup'], 'soup.gif', { type: 'image/gif' });
    const imgUrl = await ZvApi.uploadImage(photo);
    const soup = await ZvApi.createFood({ name: 'Soup', imgUrl, nutrition: {} });
    await addDiaryItem({ ...soup, quantity: 1 }, 0, DATE);
    // False is what is wanted here: the photo is still in the outbox after everything else has
    // gone.
    await vi.waitFor(async () => expect(await flushOutbox()).toBe(false), 60_000);
    await vi.waitFor(
      async () => expect((await ann.get(`/diary/${DATE}`)).items).toMatchObject([{ name: 'Soup' }]),
      60_000,
    );
    // The state's count leaves the photo out, whereas `pendingCount` below includes it.
    await vi.waitFor(() => expect(get(offlineState)).toMatchObject({ online: true, pending: 0 }));
    // Whoever signs out hears that something is missing on the server.
    expect(await pendingCount()).toBe(1);
    const [{ img_url }] = await ann.get('/foods');
    const there = async () => (await fetch(ann.url + img_url)).text();
    // The food already carries the photo's final address, but the picture can't be read there yet.
    expect(await there()).not.toContain('soup');
    // Meanwhile this browser shows the photo that it has.
    expect((await ZvApi.getFoods())[0]!.imgUrl).toMatch(/^blob:/);

    heal();
    // Nothing asks for the upload here. The photo's own timer has to do it, and its pauses have
    // grown with each failure.
    await vi.waitFor(async () => expect(await there()).toBe('GIF89a of soup'), 60_000);
    await vi.waitFor(async () => expect(await pendingCount()).toBe(0), 60_000);
    // However many tries have failed, the person may have been told once at most.
    expect(get(toasts).length).toBeLessThan(2);
  },
  200_000,
);
