/*
 * Follows the picture of a food from the file chooser or the camera through the editor and its
 * unsaved drafts to the file that the server hands out. The tests drive the editor with the small
 * helpers at the top and judge the result in two ways: `look` draws the shown image on a canvas,
 * while others fetch `img_url` and read the bytes with sharp. Saving a food and storing its photo
 * finish at different times, so reads of the stored file are mostly polled. Faults are set on the
 * server before the tap that sends the photo.
 */
import type { Page } from '@playwright/test';
import sharp from 'sharp';
import type { Food } from '@/domain/records';
import { expect, test, ways } from './journey';
import { photo } from './photos';

const tap = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
const field = (page: Page, label: string) => page.getByLabel(label);
const preview = (page: Page) => page.getByAltText('Food', { exact: true });
const openFood = (page: Page, id: number | string = '') =>
  page.evaluate((food) => (location.hash = `#/foods/edit/${food}`), id);

/**
 * The wait for the chooser starts before the tap, because the event could fire before anyone
 * listens. It's awaited only after the tap, since nothing would open a chooser earlier.
 */
async function upload(page: Page, buffer: Buffer) {
  const chooser = page.waitForEvent('filechooser');
  await tap(page, 'Upload');
  await (await chooser).setFiles({ name: 'photo.jpg', mimeType: 'image/jpeg', buffer });
}
/** Returns the colour and the size of the picture on the page. */
const look = (page: Page, picture = preview(page)) =>
  expect(picture)
    .toHaveJSProperty('complete', true)
    .then(() =>
      picture.evaluate((image: HTMLImageElement) => {
        const canvas = Object.assign(document.createElement('canvas'), { width: 1, height: 1 });
        const context = canvas.getContext('2d')!;
        // Squeezes the whole image into a single pixel, so one read gives its colour. That's
        // enough because the photos here have one colour.
        context.drawImage(image, 0, 0, 1, 1);
        // Skips green and compares red with blue. Equal values count as blue, so an empty pixel of
        // 0, 0, 0 gives 'blue'.
        const [red = 0, , blue = 0] = context.getImageData(0, 0, 1, 1).data;
        return [red > blue ? 'red' : 'blue', image.naturalWidth, image.naturalHeight];
      }),
    );

test('a photo that was taken without a connection shows on every device later', async ({
  open,
  server,
}) => {
  // Triples the time limit, since this test opens two apps and goes through two spells without a
  // connection.
  test.slow();
  const phone = await open('phone with server', { account: 'ann' });
  // From here on the phone can't reach the server, so both the food and its photo have to wait on
  // the phone.
  await phone.goOffline();
  await phone.page.getByRole('button', { name: 'Add Food' }).first().click();
  await tap(phone.page, 'Add New');
  // The simulated camera needs its picture before the tap that opens it.
  phone.phone.camera.picture = await photo('red');
  await tap(phone.page, 'Camera');
  await expect(preview(phone.page)).toBeVisible();
  await field(phone.page, 'Name *').fill('Cellar soup');
  await tap(phone.page, 'Save');
  await expect(phone.page.getByText('Added to diary')).toBeVisible();

  await phone.goOnline();
  const ann = await server.signUp('ann');
  // Right after the reconnection the list may still be empty. The `?.` then gives undefined, and
  // the poll goes on until the food has the address of an uploaded file.
  await expect.poll(async () => (await ann.get('/foods'))[0]?.img_url).toMatch(/^\/uploads\/\d+-/);
  const browser = await open('web', { account: 'ann' });
  const entry = browser.page.getByRole('region', { name: 'Breakfast' }).locator('img');
  // The photo of 4000 × 3000 was scaled by 0.48: 4000 × 0.48 = 1920 and 3000 × 0.48 = 1440.
  expect(await look(browser.page, entry)).toEqual(['red', 1920, 1440]);
  expect(await entry.getAttribute('src')).toMatch(/^\/uploads\//);

  // Reloading without a connection shows that the phone can draw the picture from what it holds
  // itself.
  await phone.goOffline();
  await phone.reload();
  const there = phone.page.getByRole('region', { name: 'Breakfast' }).locator('img');
  expect(await look(phone.page, there)).toEqual(['red', 1920, 1440]);
});

for (const way of ways)
  test(`an unsaved picture, or its removal, is still there when the editor opens again (${way}) @chromium`, async ({
    open,
    server,
  }) => {
    const { page } = await open(way);
    await openFood(page);
    await field(page, 'Name *').fill('Soup');
    // At 400 × 300 the picture stays below the size to which large photos are reduced, so its
    // measures are the same throughout this test.
    await upload(page, await photo('red', 400, 300));
    await tap(page, 'Save');
    await expect(page.getByText('Saved', { exact: true })).toBeVisible();
    // Changing the hash leaves the editor without a reload and without saving, so the draft has to
    // be kept by the app.
    const leave = () => page.evaluate(() => (location.hash = '#/'));
    // A phone gives foods its own ids.
    const id = way === 'web' ? (await server.anybody.get('/foods'))[0].id : 1;

    await openFood(page, id);
    expect(await look(page)).toEqual(['red', 400, 300]);
    // This picture is never saved. It exists only in the draft, on top of the saved red one.
    await upload(page, await photo('blue', 400, 300));
    // The red picture may still be shown for a moment after the upload, so a single look could
    // read the old one.
    await expect.poll(() => look(page)).toEqual(['blue', 400, 300]);
    await page.reload();
    await openFood(page, id);
    await expect.poll(() => look(page)).toEqual(['blue', 400, 300]);

    // The removal is a change of the draft as well. After coming back the preview must be missing,
    // although the saved food still has its red picture.
    await tap(page, 'Remove Photo');
    await leave();
    await openFood(page, id);
    await expect(page.getByText('Restored unsaved changes')).toBeVisible();
    await expect(preview(page)).toBeHidden();
    await tap(page, 'Discard');
    // Neither the blue picture nor the removal was saved, so discarding the draft brings back the
    // red one.
    expect(await look(page)).toEqual(['red', 400, 300]);
  });

test('a food is saved at once although its photo is held up, and shows it also after a reload', async ({
  open,
  server,
}) => {
  const { page } = await open('web', { account: 'ann' });
  const ann = await server.signUp('ann');
  const foods = (): Promise<(Food & { img_url: string })[]> => ann.get('/foods');
  // Uploads fail until `heal` is called, while the requests that save the food itself still work.
  const heal = server.faults.answer('POST /api/upload', 500, '<h1>No space left</h1>');
  await openFood(page);
  await field(page, 'Name *').fill('Soup');
  await upload(page, await photo('red'));
  await expect(preview(page)).toBeVisible();
  await tap(page, 'Save');
  await expect(page.getByText('Saved', { exact: true })).toBeVisible();
  // The address of the picture is part of the saved food although no upload has succeeded yet.
  // It's kept for comparison with the later states.
  const [{ id, img_url }] = (await foods()) as [Food & { img_url: string }];

  // A draft outlives the page, and the picture that the page shows doesn't.
  await openFood(page, id);
  // This change isn't saved before the reload, so it leaves a draft to restore.
  await field(page, 'Name *').fill('Tomato soup');
  await page.reload();
  await openFood(page, id);
  await expect(field(page, 'Name *')).toHaveValue('Tomato soup');
  // The server still refuses uploads here, so the picture can't come from there.
  expect(await look(page)).toEqual(['red', 1920, 1440]);
  await tap(page, 'Save');
  // Saving the draft must change the name but keep the address, because the waiting photo belongs
  // to it.
  await expect.poll(foods).toMatchObject([{ name: 'Tomato soup', img_url }]);

  // Once the field is gone the editor has closed, and the reload below can't interrupt it.
  await expect(field(page, 'Name *')).toBeHidden();
  heal();
  await page.reload();
  // After the fault is lifted and the page has loaded again, the photo has to arrive at the
  // address that was given out at the first save.
  await expect.poll(async () => (await fetch(server.url + img_url)).status).toBe(200);
});

test('a photo that is too large for a proxy is made smaller', async ({ open, server }) => {
  const { page } = await open('web');
  await openFood(page);
  await field(page, 'Name *').fill('Soup');
  await upload(page, await photo('red'));
  await expect(preview(page)).toBeVisible();
  // The first try is refused with 413. A later one has to get through with a smaller photo.
  server.faults.answer('POST /api/upload', 413, '<h1>Request Entity Too Large</h1>', 1);
  await tap(page, 'Save');
  await expect(page.getByText('Saved', { exact: true })).toBeVisible();
  const [{ img_url }]: [Food & { img_url: string }] = await server.anybody.get('/foods');
  const seen = async () => (await fetch(server.url + img_url)).arrayBuffer();
  // 'Saved' can appear before the file is stored. Until then the address may give a short error
  // text, which the minimum of 1000 bytes rules out.
  await expect.poll(async () => (await seen()).byteLength).toBeGreaterThan(1000);
  // A width of 1600 proves the second reduction, because an upload that isn't refused is 1920
  // wide, as in the first test.
  expect(await sharp(await seen()).metadata()).toMatchObject({ width: 1600, format: 'jpeg' });
});

test('a picture of a kind that not all browsers show is stored as one that they do', async ({
  open,
  server,
}) => {
  const { page } = await open('web');
  await openFood(page);
  await field(page, 'Name *').fill('Soup');
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="40" height="30">
    <rect width="40" height="30" fill="red"/></svg>`;
  // Does the steps of `upload` by hand, because that helper names each file photo.jpg and calls it
  // a JPEG.
  const chooser = page.waitForEvent('filechooser');
  await tap(page, 'Upload');
  const file = { name: 'soup.svg', mimeType: 'image/svg+xml', buffer: Buffer.from(drawing) };
  await (await chooser).setFiles(file);
  await expect(preview(page)).toBeVisible();
  await tap(page, 'Save');
  await expect(page.getByText('Saved', { exact: true })).toBeVisible();
  const [{ img_url }]: [Food & { img_url: string }] = await server.anybody.get('/foods');
  const seen = async () => Buffer.from(await (await fetch(server.url + img_url)).arrayBuffer());
  await expect.poll(async () => (await seen()).length).toBeGreaterThan(100);
  expect(await sharp(await seen()).metadata()).toMatchObject({ width: 40, height: 30 });
});

test('a photo can be cropped, and is stored as a file', async ({ open, server }) => {
  const { page } = await open('web', { settings: { cropPhotos: true } });
  await openFood(page);
  await field(page, 'Name *').fill('Soup');
  await upload(page, await photo('red'));
  await tap(page, 'Crop & Use');
  await tap(page, 'Save');
  await expect(page.getByText('Saved', { exact: true })).toBeVisible();
  const [{ img_url }]: [Food & { img_url: string }] = await server.anybody.get('/foods');
  const picture = await (await fetch(server.url + img_url)).arrayBuffer();
  // The photo has sides of 4 to 3, so equal sides of 512 can only come from the crop.
  expect(await sharp(picture).metadata()).toMatchObject({
    width: 512,
    height: 512,
    format: 'jpeg',
  });
});

test('a camera that opens after its sheet was closed is switched off', async ({ open }) => {
  const { page } = await open('web');
  // A handle leaves the returned functions in the page, where later calls reach the same streams.
  // Functions can't be passed out as values.
  const answer = await page.evaluateHandle(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 640, height: 480 });
    const context = canvas.getContext('2d')!;
    context.fillStyle = 'red';
    context.fillRect(0, 0, 640, 480);
    const streams: MediaStream[] = [];
    let release = () => {};
    const closed = new Promise<void>((resolve) => (release = resolve));
    navigator.mediaDevices.getUserMedia = async () => {
      // The first call waits until the test calls `release`, later ones only 300 ms. The list
      // stays empty until the first stream is pushed, which is what tells them apart.
      await (streams.length ? new Promise((resolve) => setTimeout(resolve, 300)) : closed);
      streams.push(canvas.captureStream(10));
      // A captured canvas gives new frames only when something is drawn, so the same red is
      // painted again and again.
      setInterval(() => context.fillRect(0, 0, 640, 480), 50);
      return streams.at(-1)!;
    };
    return {
      release,
      live: () => streams.map((one) => one.getTracks()[0]!.readyState),
    };
  });
  await openFood(page);
  await tap(page, 'Camera');
  await tap(page, 'Close Camera');
  // Lets the camera open only now, when its sheet is already closed.
  await answer.evaluate(({ release }) => release());
  const live = () => answer.evaluate(({ live }) => live());
  // The list is empty until the late stream arrives, so one 'ended' proves both that it was opened
  // and that it was stopped.
  await expect.poll(live).toEqual(['ended']);

  await tap(page, 'Camera');
  await tap(page, 'Capture');
  expect(await look(page)).toEqual(['red', 640, 480]);
  // The second camera has to stop after the capture too, without anyone closing the sheet.
  await expect.poll(live).toEqual(['ended', 'ended']);
});
