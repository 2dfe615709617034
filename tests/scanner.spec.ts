/*
 * Tests the barcode scanner inside a served gallery of widgets, in a browser with a simulated
 * camera and at the end on a simulated phone. `openGallery` wraps the browser's camera function so
 * that a test can delay the permission and later see whether each opened track has ended. The
 * tests then open the scanner, show a code or type one, and read the codes that the gallery has
 * received. They share one gallery, which is built before the first test and closed after the
 * last.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, type Page } from '@playwright/test';
import { servePhone } from '../dev/phone/serve';
import { test } from './camera';
import { serveGallery, type ServedGallery } from './gallery';

// In this mode all tests share one build of the gallery.
test.describe.configure({ mode: 'default' });

let gallery: ServedGallery;
test.beforeAll(async () => {
  gallery = await serveGallery();
});
test.afterAll(() => gallery.close());

const scanner = (page: Page) => page.getByRole('dialog', { name: 'Scan Barcode' });
const scanned = (page: Page) => page.getByLabel('Scanned');
const openScanner = (page: Page) => page.getByRole('button', { name: 'Scan', exact: true }).click();
const says = (page: Page, text: string) =>
  expect(scanner(page).getByRole('status')).toHaveText(text);

/**
 * The script runs before the page's own code on each load, so the settings and the wrapped camera
 * are in place when the scanner first asks for them.
 */
async function openGallery(page: Page, storage: Record<string, string> = {}) {
  await page.addInitScript((settings) => {
    for (const [key, value] of Object.entries(settings)) localStorage.setItem(key, value);
    // Notes every camera that was opened, to check that none stays on.
    const { mediaDevices } = navigator;
    // The function must stay bound to its object, because browsers refuse to run it without one.
    const open = mediaDevices.getUserMedia.bind(mediaDevices);
    Object.assign(window, { tracks: [], permission: Promise.resolve() });
    mediaDevices.getUserMedia = async (wanted) => {
      // Noted before the wait, so a test can tell that the question is open while nobody has
      // answered it.
      window.asked = true;
      await window.permission;
      const stream = await open(wanted);
      window.tracks.push(...stream.getTracks());
      return stream;
    };
  }, storage);
  await page.goto(gallery.url);
}
declare global {
  interface Window {
    tracks: MediaStreamTrack[];
    asked?: boolean;
    permission: Promise<void>;
    allow: () => void;
  }
}
const cameras = (page: Page) => page.evaluate(() => window.tracks.map((one) => one.readyState));

for (const [engine, files] of [
  ['zxing', ['zxing.js', 'zxing_reader.wasm']],
  ['html5-qrcode', ['html5-qrcode.js']],
  ['quagga2', ['quagga2.js']],
] as const)
  test(`only ${engine} is loaded, and reads the barcode in front of the camera @chromium`, async ({
    page,
    show,
  }) => {
    const fetched: string[] = [];
    page.on('request', (request) => {
      // Keeps only what follows /vendor/ in an address. Other requests don't match and leave
      // `file` undefined.
      const [, file] = /\/vendor\/(.+)/.exec(request.url()) ?? [];
      if (file) fetched.push(file);
    });
    await openGallery(page, { hv_scanEngine: engine });
    // No engine may be loaded before the scanner is first opened.
    expect(fetched).toEqual([]);
    const codes: string[] = [];
    // The third value is what the app should report if it differs from the code shown. The 12
    // digits of UPC-A get a leading zero. The short UPC-E 04904403 stands for 049000000443, and
    // gets a zero too. EAN-13 and EAN-8 stay as they are.
    for (const [code, format, whole = code] of [
      ['036000291452', 'UPCA', '0036000291452'],
      ['4000000000006', 'EAN13'],
      ['12345670', 'EAN8'],
      ['04904403', 'UPCE', '0049000000443'],
    ] as const) {
      await show(code, format);
      await openScanner(page);
      // The gallery lists all codes received so far, so the expected text grows with each round.
      codes.push(whole);
      await expect(scanned(page)).toHaveText(codes.join(' '));
      await expect(scanner(page)).toHaveCount(0);
    }
    // After four scans each file has been requested just once, and in this order.
    expect(fetched).toEqual(files);
    // The set reduces any number of tracks to their distinct states. It would be empty if no
    // camera had been opened, and the check would fail.
    expect(new Set(await cameras(page))).toEqual(new Set(['ended']));
  });

test('changing the engine keeps the camera, and is remembered @chromium', async ({
  page,
  show,
}) => {
  // No camera has this id, so the scanner has to fall back to one that exists and remember that
  // one instead.
  await openGallery(page, { hv_scanCamId: 'gone' });
  await openScanner(page);
  await says(page, 'Align Barcode');
  const camera = scanner(page).getByLabel('Camera');
  const before = await camera.inputValue();
  await scanner(page).getByLabel('Library').selectOption('Quagga2');
  // The code appears only after the change of engine, so the one used before can't have read it.
  await show('4000000000006');
  await expect(scanned(page)).toHaveText('4000000000006');
  const stored = await page.evaluate(() => ({ ...localStorage }));
  expect(stored).toMatchObject({ hv_scanEngine: 'quagga2', hv_scanCamId: before });
});

test('closing the scanner during the question for permission never switches the camera on @chromium', async ({
  page,
}) => {
  await openGallery(page);
  await page.evaluate(() => {
    // The function given to a promise runs at once, so `allow` is set before the scanner can ask.
    window.permission = new Promise((resolve) => (window.allow = resolve));
  });
  await openScanner(page);
  // Without this wait Escape might come before the question, and the test would miss the case it's
  // about.
  await expect.poll(() => page.evaluate(() => window.asked)).toBe(true);
  await page.keyboard.press('Escape');
  await page.evaluate(() => window.allow());
  // The stream does open after the late permission, and has to be stopped at once because nobody
  // needs it any more.
  await expect.poll(() => cameras(page)).toEqual(['ended']);
});

test('an engine that couldn’t be loaded can be tried again, and until then codes can be typed @chromium', async ({
  page,
}) => {
  await openGallery(page);
  await page.route('**/zxing.js', (route) => route.abort());
  await openScanner(page);
  await says(page, 'Failed to load scanner libraries.');
  // The camera was already opened when the engine failed, so it has to be released.
  expect(await cameras(page)).toEqual(['ended']);
  const field = scanner(page).getByPlaceholder('Or type barcode manually…');
  // Blanks alone must not count as a code. If they did, the scanner would have reported them
  // before the 40.
  await field.fill('  ');
  await field.press('Enter');
  await field.fill(' 40 ');
  await field.press('Enter');
  await expect(scanned(page)).toHaveText('40');
  // With the block gone, opening the scanner again has to request the engine anew instead of
  // remembering the failure.
  await page.unroute('**/zxing.js');
  await openScanner(page);
  await says(page, 'Align Barcode');
});

test('without https there is no camera, but codes can be typed', async ({ page }) => {
  await page.addInitScript(() => {
    Object.defineProperty(navigator, 'mediaDevices', { value: undefined });
    Object.defineProperty(window, 'isSecureContext', { value: false });
  });
  await page.goto(gallery.url);
  await openScanner(page);
  await says(page, 'Browsers only open the camera for https addresses.');
  await scanner(page).getByRole('textbox').fill('4000000000006');
  await scanner(page).getByRole('button', { name: 'Look Up' }).click();
  await expect(scanned(page)).toHaveText('4000000000006');
});

test('on a phone the camera shows behind the page, and the page comes back afterwards', async ({
  page,
}) => {
  const folder = mkdtempSync(join(tmpdir(), 'zelvora-phone-'));
  const built = process.env.DIST_DIR;
  // The phone is to serve the gallery's build, so this has to be set before it starts. The
  // variable belongs to the whole process, which is why the old value is kept and put back.
  process.env.DIST_DIR = gallery.folder;
  const { phone, url, close } = await servePhone(folder);
  const { barcodeScanner } = phone;
  const heading = page.getByRole('heading', { name: 'Widgets' });
  // Stored before the page loads, so the torch has to be on from the first scan.
  phone.localStorage.set('hv_barcodeFlashlight', 'true');
  try {
    await page.goto(`${url}/dev/gallery/index.html`);
    await openScanner(page);
    await says(page, 'Align Barcode');
    await expect(heading).toBeHidden();
    await expect.poll(() => barcodeScanner.torch).toBe(true);
    barcodeScanner.show('04904403', 'UPC_E');
    // A second code right after the first must be ignored, since the scan ends with the first one.
    barcodeScanner.show('4000000000006');
    await expect(scanned(page)).toHaveText('0049000000443');
    await expect(heading).toBeVisible();
    await expect.poll(() => barcodeScanner.scanning).toBe(false);

    let answer!: (said: 'granted' | 'denied') => void;
    // Keeps the question open until the test calls `answer`, so the scanner can be closed in
    // between.
    barcodeScanner.permission = new Promise((resolve) => (answer = resolve));
    await openScanner(page);
    await says(page, 'Requesting camera…');
    await page.keyboard.press('Escape');
    answer('granted');
    await expect(scanner(page)).toHaveCount(0);
    await expect(heading).toBeVisible();
    // A permission that comes after closing must neither start the camera nor hide the page again.
    expect(barcodeScanner.scanning).toBe(false);

    barcodeScanner.permission = 'denied';
    await openScanner(page);
    await says(page, 'Camera permission denied');
    await scanner(page).getByRole('textbox').fill('40');
    await scanner(page).getByRole('button', { name: 'Look Up' }).click();
    // The first code is still listed, because the page wasn't reloaded between the scans.
    await expect(scanned(page)).toHaveText('0049000000443 40');
  } finally {
    // Assigning undefined would store the text 'undefined' in the environment, so a variable that
    // wasn't set before is deleted.
    if (built) process.env.DIST_DIR = built;
    else delete process.env.DIST_DIR;
    // The phone is shut down before its folder is removed, so it can't use files that are gone.
    await close();
    rmSync(folder, { recursive: true });
  }
});
