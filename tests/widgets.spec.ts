/*
 * Tries the app's widgets on a gallery page, away from the app's screens: sheets, questions,
 * fields, sortable rows, photo tools, copying and colours. One gallery is served for the tests
 * here, and openGallery loads it for each test, with settings placed in the local storage
 * beforehand. Tests act like a person with pointer and keys, or call the page's global kit from
 * within the page. The gallery writes down which sheets have closed, in their order, and several
 * tests read that list.
 */
import { expect, type Page } from '@playwright/test';
import type { Kit } from '../dev/gallery/kit';
import { serveGallery, type ServedGallery } from './gallery';
import { test } from './own-scripts';
import { expectAccessible } from './support/accessible';

/**
 * Exists only in the gallery page. The declaration gives the type but no value, so kit can be used
 * only in functions that run in the page, such as those given to evaluate.
 */
declare const kit: Kit;

// In this mode all tests share one build of the gallery.
test.describe.configure({ mode: 'default' });

let gallery: ServedGallery;
test.beforeAll(async () => {
  gallery = await serveGallery();
});
test.afterAll(() => gallery.close());

async function openGallery(page: Page, settings: Record<string, unknown> = {}) {
  // Runs in the page before its own scripts, so the settings are there when the widgets first read
  // them. The function is sent to the browser as text and sees nothing of this scope, which is why
  // the settings are passed as an argument.
  await page.addInitScript((settings) => {
    for (const [key, value] of Object.entries(settings))
      localStorage.setItem(`hv_${key}`, JSON.stringify(value));
  }, settings);
  await page.goto(gallery.url);
  await expect(page.getByRole('heading', { name: 'Widgets' })).toBeVisible();
}
/**
 * The exact name matters: "Copy" would otherwise also find "Copy to another day".
 */
const press = (page: Page, name: string) =>
  page.getByRole('button', { name, exact: true }).first().click();
const pressBack = (page: Page) => page.evaluate(() => kit.handleBackButton());
const closed = (page: Page) => page.getByLabel('Closed');
/**
 * The ending of the role matches both dialog and alertdialog.
 */
const dialogs = (page: Page) => page.locator('[role$="dialog"]');

test('two quick presses of the back button close two sheets, and the toast stays', async ({
  page,
}) => {
  await openGallery(page);
  await press(page, 'Sheet A');
  await dialogs(page).getByRole('button', { name: 'Save' }).click();
  await dialogs(page).getByRole('button', { name: 'Sheet B' }).click();
  await expect(dialogs(page)).toHaveCount(2);
  await pressBack(page);
  // The second press follows after only a tenth of a second, when the first sheet may still be on
  // its way out. It must close the sheet below instead of getting lost.
  await page.waitForTimeout(100);
  await pressBack(page);
  await expect(dialogs(page)).toHaveCount(0);
  // The list shows the order: the top sheet B goes first, and each sheet closes once.
  await expect(closed(page)).toHaveText('B A');
  await expect(page.getByText('Saved')).toBeVisible();
});

test('a browser’s back gesture closes one sheet after the other, and nothing else', async ({
  page,
}) => {
  await openGallery(page);
  // Kept for the end, where the same address shows that going back closed sheets and didn't leave
  // the page.
  const address = page.url();
  await press(page, 'Sheet A');
  await dialogs(page).getByRole('button', { name: 'Sheet B' }).click();
  // The browser treats an Escape that no script has handled in the same way.
  await page.evaluate(() =>
    addEventListener('keydown', (event) => event.stopImmediatePropagation(), true),
  );
  // The listener above catches the key at the window, before it reaches handlers further down.
  // What closes the sheet is then the browser's own treatment of Escape, as with its back gesture.
  await page.keyboard.press('Escape');
  await expect(closed(page)).toHaveText('B');
  await page.keyboard.press('Escape');
  await expect(closed(page)).toHaveText('B A');
  await expect(dialogs(page)).toHaveCount(0);
  expect(page.url()).toBe(address);
});

test('the tap that opened a sheet doesn’t close it, but a later tap beside it does @chromium', async ({
  page,
}) => {
  // The clock has to be replaced before the page loads, so that the page's timers use it. From
  // then on the test decides how much time passes.
  await page.clock.install();
  await openGallery(page);
  // The clock can only be stopped at a time that is still to come, so a minute leaves room for
  // loading the page.
  await page.clock.pauseAt(Date.now() + 60_000);
  const beside = () => page.mouse.click(5, 5);
  await press(page, 'Sheet A');
  // 300 ms after the opening, a tap beside the sheet still counts as part of the tap that opened
  // it. After another 150 ms, 450 in all, it would close the sheet.
  await page.clock.runFor(300);
  await beside();
  await expect(closed(page)).toHaveText('');
  await page.clock.runFor(150);
  // This press begins in a field and ends beside the sheet, as when somebody selects text with a
  // wide movement. It isn't a tap beside the sheet and must not close it.
  await dialogs(page).getByLabel('Amount').hover();
  await page.mouse.down();
  await page.mouse.move(5, 5);
  await page.mouse.up();
  await expect(closed(page)).toHaveText('');
  // After somebody has typed, the first touch beside the sheet only closes the keyboard.
  await dialogs(page).getByLabel('Amount').fill('2');
  await page.touchscreen.tap(5, 5);
  await expect(closed(page)).toHaveText('');
  await beside();
  await expect(closed(page)).toHaveText('A');

  // The clock stands still, so for the menu no time has passed since it was opened. Cancel is
  // therefore ignored like an early tap beside it, and the next step finds the menu still open. A
  // real choice counts at once.
  await press(page, 'Menu');
  await dialogs(page).getByRole('button', { name: 'Cancel' }).click();
  await expect(closed(page)).toHaveText('A');
  await dialogs(page).getByRole('button', { name: 'Copy to another day' }).click();
  await expect(closed(page)).toHaveText('A copy');
});

test('the keyboard’s focus stays in the top sheet, and returns to where it was', async ({
  page,
}) => {
  await openGallery(page);
  const opener = page.getByRole('button', { name: 'Sheet A', exact: true });
  // Pressing a key gives the button the focus first. A click wouldn't do so in every browser, and
  // then there would be no place to return to.
  await opener.press('Enter');
  const sheet = page.getByRole('dialog', { name: 'Sheet A' });
  // Eight steps are meant to go round the sheet, so the focus has to start again at its beginning
  // instead of leaving it. The check after each step finds the exact place where it would escape.
  for (let stop = 0; stop < 8; stop++) {
    await page.keyboard.press('Tab');
    await expect(sheet.locator(':focus')).toHaveCount(1);
  }
  const second = sheet.getByRole('button', { name: 'Sheet B' });
  await second.press('Enter');
  await page.keyboard.press('Escape');
  // Closing the upper sheet gives the focus back to the button in the lower one, and closing that
  // gives it back to the page.
  await expect(second).toBeFocused();
  await page.keyboard.press('Escape');
  await expect(opener).toBeFocused();
});

test('a newer question replaces an open one, which counts as "no"', async ({ page }) => {
  await openGallery(page);
  // Not awaited here, because the questions in the page wait for the clicks below. Awaiting them
  // at this point would block the test.
  const answers = page.evaluate(async () => {
    const { confirmDialog } = kit;
    const first = confirmDialog();
    // Gives the first question time to open, so that the second one meets an open dialog.
    await new Promise((resolve) => setTimeout(resolve, 50));
    const second = confirmDialog({ title: 'Really?' });
    // Both answers are awaited before the third question is asked, so that it replaces nothing.
    const said = [await first, await second];
    return [...said, await confirmDialog({ title: 'And now?' })];
  });
  const dialog = (name: string) => page.getByRole('alertdialog', { name });
  await dialog('Really?').getByRole('button', { name: 'OK' }).click();
  await expect(dialog('And now?')).toBeVisible();
  await pressBack(page);
  // The replaced question gives false, OK gives true, and the back button gives false.
  expect(await answers).toEqual([false, true, false]);
});

test('a typed comma becomes a decimal point at the cursor', async ({ page }) => {
  await openGallery(page);
  const field = page.getByLabel('Portion');
  await field.press('Home');
  // Puts the cursor between the two digits of 15, where the comma then makes 1.5.
  await field.press('ArrowRight');
  await page.keyboard.type(',');
  await expect(field).toHaveValue('1.5');
  // The cursor stands right behind the new point. Setting a field's value from a script tends to
  // move it to the end, which would be 3.
  expect(await field.evaluate((input: HTMLInputElement) => input.selectionStart)).toBe(2);
  // The widget must also report the new value, which the gallery shows as text.
  await expect(page.getByText('1.5', { exact: true })).toBeVisible();
});

// The same digits, 03042025, are 3 April in one format and 4 March in the other. A mix-up
// therefore gives a valid but different date and is noticed.
for (const [dateFormat, date] of [
  ['EU', '2025-04-03'],
  ['US', '2025-03-04'],
] as const)
  test(`a date can be typed in the format ${dateFormat}, and anything else is refused`, async ({
    page,
  }) => {
    await openGallery(page, { dateFormat });
    const field = page.getByLabel('Birthday');
    await field.pressSequentially('03042025');
    // Only digits were typed; the field puts in the slashes.
    await expect(field).toHaveValue('03/04/2025');
    await field.press('Enter');
    await expect(page.getByText(date)).toBeVisible();
    // Whoever types into a full field wants another date, wherever they have clicked.
    for (const clicks of [1, 2]) {
      for (let click = 0; click < clicks; click++)
        await field.click({ position: { x: 200, y: 20 } });
      await page.keyboard.type('01022020');
      await expect(field).toHaveValue('01/02/2020');
      // Leaving the field ends the entry, so the next round starts with a full field again.
      await field.blur();
    }
    await field.fill('');
    await field.pressSequentially('3/4/2025');
    // A typed slash completes a part of a single digit, so 3/ becomes 03/.
    await expect(field).toHaveValue('03/04/2025');
    // There is no month 31, so this is wrong in both formats. The text stays in the field, where
    // it can be corrected.
    await field.fill('31/31/2025');
    await field.blur();
    await expect(field).toHaveValue('31/31/2025');
    await expect(page.getByText(/^This isn't a valid date. Use the format (MM|DD)/)).toBeVisible();
    // A refused date must not leave the earlier one in force: the reported value is none.
    await expect(page.getByText('none', { exact: true })).toBeVisible();
    // A valid date in between makes sure that the last "none" comes from emptying the field and
    // isn't left over from the refused date.
    await field.fill('03/04/2025');
    await field.blur();
    await expect(page.getByText(date)).toBeVisible();
    await field.fill('');
    await field.blur();
    await expect(page.getByText('none', { exact: true })).toBeVisible();
  });

test('the calendar can be used with the arrow keys, also over the end of a month', async ({
  page,
}) => {
  // Fixes the date near the end of a month, and does so before the page reads it. Timers go on
  // running.
  await page.clock.setFixedTime('2025-03-30T12:00:00');
  await openGallery(page);
  const today = page.getByRole('button', { name: 'Sunday, March 30, 2025' });
  await today.press('ArrowRight');
  // Goes to the keyboard and not to a certain button, so it works only if the focus moved with the
  // first arrow. Two steps from 30 March lead over the 31st to 1 April, which the calendar has to
  // show and focus.
  await page.keyboard.press('ArrowRight');
  await page.keyboard.press('Enter');
  const chosen = page.getByRole('button', { name: 'Tuesday, April 1, 2025' });
  await expect(chosen).toHaveAttribute('aria-pressed', 'true');
  await expect(chosen).toBeFocused();
});

test('choosing another hour keeps the minute', async ({ page }) => {
  await openGallery(page);
  await press(page, 'Reminder 7:13 AM');
  // Searches only among the hours, as the same number could stand elsewhere in the dialog.
  await page.getByRole('radiogroup', { name: 'Hour' }).getByText('9', { exact: true }).click();
  await page.getByText('PM', { exact: true }).click();
  await press(page, 'Set Time');
  // The minute 13 would show any rounding to steps of five. The new time counts once the button is
  // pressed.
  await expect(page.getByRole('button', { name: 'Reminder 9:13 PM' })).toBeVisible();
});

test('only listed units can be chosen, but an old one stays', async ({ page }) => {
  await openGallery(page);
  const unit = page.getByRole('combobox', { name: 'Unit' });
  await unit.click();
  await page.keyboard.type('tb');
  // A list with one entry also demands that no other option is left.
  await expect(page.getByRole('listbox').getByRole('option')).toHaveText(['tablespoon tbsp']);
  await page.keyboard.press('Enter');
  await expect(unit).toHaveValue('tbsp');
  await expect(unit).not.toBeFocused();
  const old = page.getByRole('combobox', { name: 'An old one' });
  await old.click();
  await page.keyboard.type('zzz');
  await expect(page.getByText('No matches.')).toBeVisible();
  await page.keyboard.press('Tab');
  // This unit isn't in the list, but it came with the data. Leaving the field after a search
  // without matches must bring it back and not empty the field.
  await expect(old).toHaveValue('dollop');
});

test('rows can be moved by their handle, with a pointer and with the arrow keys', async ({
  page,
}) => {
  await openGallery(page);
  const order = page.getByLabel('Order');
  const handle = (name: string) => page.getByRole('button', { name: `Move ${name}` });
  // A click without movement opens a dialog instead of moving the row, and the order stays as it
  // was.
  await handle('Porridge').click();
  await dialogs(page).press('Escape');
  await expect(order).toHaveText('Porridge Soup Salmon Apple');

  await handle('Porridge').hover();
  await page.mouse.down();
  const last = (await handle('Apple').boundingBox())!;
  // Goes well below the last row, in ten small moves, as a drag is recognised by its movement and
  // a single jump might not be enough.
  await page.mouse.move(last.x, last.y + 80, { steps: 10 });
  await page.mouse.up();
  await expect(order).toHaveText('Soup Salmon Apple Porridge');

  await handle('Porridge').press('ArrowUp');
  // Goes to whatever has the focus. It moves the row a second time, from the third place to the
  // second, only if the focus followed the handle.
  await page.keyboard.press('ArrowUp');
  await expect(order).toHaveText('Soup Porridge Salmon Apple');
  await expect(handle('Porridge')).toBeFocused();
});

test('a photo is cropped as shown, in full size, and white where it was transparent @chromium', async ({
  page,
}) => {
  await openGallery(page);
  await press(page, 'Crop a photo');
  const box = page.getByRole('button', { name: 'Drag to reposition crop' });
  // Returns where the crop box starts and how wide it is, as parts of the picture's width.
  // Rounding to steps of 0.02 absorbs uneven pixels: a box 61 px from the left of a picture 300 px
  // wide gives 0.203 and so 0.2.
  const share = async () => {
    const [inner, outer] = await Promise.all([
      box.boundingBox(),
      dialogs(page).locator('img').boundingBox(),
    ]);
    return [(inner!.x - outer!.x) / outer!.width, inner!.width / outer!.width].map(
      (part) => Math.round(part * 50) / 50,
    );
  };
  await expect.poll(share).toEqual([0.2, 0.6]);
  // On a narrower screen the picture shrinks, and the box must shrink with it and keep the same
  // part.
  await page.setViewportSize({ width: 320, height: 568 });
  await expect.poll(share).toEqual([0.2, 0.6]);

  const { x, y } = (await box.boundingBox())!;
  await page.mouse.move(x + 20, y + 20);
  await page.mouse.down();
  // Pulls far beyond the left edge, so the box has to stop there and the crop begins at the edge
  // of the picture.
  await page.mouse.move(x - 300, y + 20, { steps: 3 });
  await page.mouse.up();
  await press(page, 'Crop & Use');
  const result = await page.getByAltText('Cropped').evaluate(async (image: HTMLImageElement) => {
    // A picture that isn't decoded yet would leave the canvas empty.
    await image.decode();
    const canvas = document.createElement('canvas');
    const context = canvas.getContext('2d')!;
    context.drawImage(image, 0, 0);
    return [image.naturalWidth, image.naturalHeight, ...context.getImageData(2, 2, 1, 1).data];
  });
  // Red, green, blue and opacity of a pixel near the corner. Without a white ground, the
  // transparent part would turn out clear or black.
  expect(result.slice(2)).toEqual([255, 255, 255, 255]);
  // Both sides have about 480 pixels, although the window is only 320 wide: the crop is cut from
  // the photo itself and not from its smaller display. Four pixels of difference are allowed for
  // the drag and for rounding.
  for (const side of result.slice(0, 2)) expect(Math.abs(side! - 480)).toBeLessThan(4);
});

test('only large photos are made smaller', async ({ page }) => {
  await openGallery(page);
  const sizes = await page.evaluate(async () => {
    const draw = (width: number, height: number) =>
      Object.assign(document.createElement('canvas'), { width, height }).toDataURL();
    const small = draw(1200, 800);
    const same = [small, 'data:image/png;base64,broken', '', null];
    const image = new Image();
    // The longer side is limited to 1920: 4000 * 0.48 = 1920 and 3000 * 0.48 = 1440, so the
    // proportions stay.
    image.src = await kit.downscaleImage(draw(4000, 3000));
    await image.decode();
    // A photo that is small enough, an unreadable one and a missing one come back as they were,
    // without an error.
    const unchanged = await Promise.all(same.map((url) => kit.downscaleImage(url)));
    return [image.width, image.height, ...unchanged.map((url, place) => url === same[place])];
  });
  expect(sizes).toEqual([1920, 1440, true, true, true, true]);
});

test('a photo that waits for a connection is small, and still looks the same', async ({ page }) => {
  await openGallery(page);
  const results = await page.evaluate(async () => {
    // Random pixels hardly compress, so the files are large and really have to be made smaller.
    // Every fourth byte is the opacity: 255 is solid, and 100 lets the ground shine through.
    function noise(width: number, height: number, alpha: number): Promise<Blob> {
      const canvas = Object.assign(document.createElement('canvas'), { width, height });
      const context = canvas.getContext('2d')!;
      const pixels = context.createImageData(width, height);
      pixels.data.forEach((_, at, data) => {
        data[at] = at % 4 === 3 ? alpha : Math.random() * 256;
      });
      context.putImageData(pixels, 0, 0);
      return new Promise((resolve) => canvas.toBlob((blob) => resolve(blob!)));
    }
    const pixel = 'R0lGODlhAQABAAAAACH5BAEAAAAALAAAAAABAAEAAAIBAAA=';
    // Appends empty bytes after a tiny picture. This changes the size of the file without a need
    // for a real long animation.
    const gif = (more: number) => [
      Uint8Array.from(atob(pixel), (c) => c.charCodeAt(0)),
      new Uint8Array(more),
    ];
    const files = [
      new File([await noise(2400, 1600, 255)], 'opaque.png', { type: 'image/png' }),
      new File([await noise(2000, 280, 100)], 'glass.png', { type: 'image/png' }),
      new File(gif(0), 'small.gif', { type: 'image/gif' }),
      new File(gif(1_000_000), 'large.gif', { type: 'image/gif' }),
      new File(['nothing'], 'broken.png', { type: 'image/png' }),
    ];
    return Promise.all(
      files.map(async (file) => {
        // A refused file turns into its message here. Otherwise the first error would end
        // Promise.all and hide the other results.
        try {
          const url = await kit.shrinkPhotoForOutbox(file);
          // Keeps the type before the semicolon, and whether the whole data URL is within
          // 1,200,000 characters. Base64 needs four characters for three bytes, so a million bytes
          // become over 1,333,000 and are too many.
          return [url.slice(0, url.indexOf(';')), url.length <= 1_200_000];
        } catch (error) {
          return (error as Error).message;
        }
      }),
    );
  });
  // The solid photo may become a JPEG, but the translucent one stays a PNG, as a JPEG can't hold
  // transparency. A GIF isn't redrawn, which would leave a single frame, so a large one is
  // refused.
  expect(results).toEqual([
    ['data:image/jpeg', true],
    ['data:image/png', true],
    ['data:image/gif', true],
    "This animation is too large to keep until you're back online.",
    "You need to be online to use this picture. Try again once you're connected.",
  ]);
});

test('copying works on plain http, and keeps the selection', async ({ page }) => {
  // Outside a secure context browsers offer no clipboard interface, so the widget has to copy by
  // way of a selection. The listener notes what is selected at that moment. It writes JSON into
  // the title, because a title turns a line break into a space.
  await page.addInitScript(() => {
    Object.defineProperty(window, 'isSecureContext', { value: false });
    document.addEventListener('copy', () => (document.title = JSON.stringify(`${getSelection()}`)));
  });
  await openGallery(page);
  await page.getByRole('heading', { name: 'Widgets' }).selectText();
  await press(page, 'Copy');
  await expect(page.getByText('Copied')).toBeVisible();
  expect(JSON.parse(await page.title())).toBe('250 ml\n3 slices');
  // Copying needs a selection of its own for a moment. Afterwards the heading that the person had
  // selected must be selected again.
  expect(await page.evaluate(() => String(getSelection()))).toBe('Widgets');
});

test('every accent colour has enough contrast in both themes', async ({ page }) => {
  await openGallery(page);
  const worst = await page.evaluate(() => {
    const context = document
      .createElement('canvas')
      .getContext('2d', { willReadFrequently: true })!;
    // A canvas doesn't understand CSS variables, so this element resolves them to a plain colour
    // first.
    const probe = document.body.appendChild(document.createElement('i'));
    /** Returns the luminance of colours that lie one over the other. */
    function luminance(variables: string) {
      // Paints the colours in turn on the same pixel, and the browser mixes the translucent ones.
      // The first has to be opaque, or the pixel of the previous call would shine through.
      for (const variable of variables.split(' ')) {
        probe.style.color = `var(${variable})`;
        context.fillStyle = getComputedStyle(probe).color;
        context.fillRect(0, 0, 1, 1);
      }
      // Undoes the gamma curve of sRGB, which is a straight line for very dark values, here up to
      // 10 of 255.
      const [r, g, b] = [...context.getImageData(0, 0, 1, 1).data].map((value) =>
        value > 10 ? ((value / 255 + 0.055) / 1.055) ** 2.4 : value / 255 / 12.92,
      );
      return 0.2126 * r! + 0.7152 * g! + 0.0722 * b!;
    }
    function contrast(one: string, other: string) {
      // Sorts the two by brightness, so their order doesn't matter. The result goes from 1 for
      // equal colours to 21 for black and white.
      const [dark, light] = [luminance(one), luminance(other)].sort((a, b) => a - b);
      return (light! + 0.05) / (dark! + 0.05);
    }
    const own = ['#000000', '#ffffff', '#0000ff', '#ff0000', '#8c8c8c', '#8d8d8d', '#09b418'];
    const named = 'mint blue red purple orange teal pink yellow indigo lime rose cyan'.split(' ');
    const found: [enough: number, ...string[]][] = [];
    for (const theme of ['dark', 'light'] as const)
      for (const accent of [...named, ...own]) {
        kit.applyAppearance(theme);
        kit.applyAccentColor(accent);
        // Divides by the contrast that is needed, so results with different limits can be
        // compared: 5.4 where 4.5 is needed gives 1.2, and less than 1 is too little. It measures
        // the page as it is now, so theme and accent must be set before.
        const check = (one: string, other: string, least: number) =>
          found.push([contrast(one, other) / least, theme, accent, one, other]);
        for (const surface of ['--page', '--surface', '--surface-2', '--surface-3', '--pill'])
          check('--accent-strong', surface, 4.5);
        for (const surface of ['--page', '--surface']) {
          // Two variables in one string: the dim accent is laid over the surface, as text on a
          // tinted ground would have it.
          check('--accent-strong', `${surface} --accent-dim`, 4.5);
          // The ready-made accents are fixed and may have less contrast.
          if (own.includes(accent)) check('--accent', surface, 2.99);
        }
        check('--accent-fill', '--accent-text', 4.5);
      }
    // The smallest ratio comes first, so one result speaks for all combinations.
    return found.sort(([a], [b]) => a - b)[0]!;
  });
  // The second argument is the message of a failure, and names the theme, the accent and the pair
  // of colours.
  expect(worst[0], worst.join(' ')).toBeGreaterThan(1);
});

test('every widget is accessible', async ({ page }) => {
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await openGallery(page);
  await expectAccessible(page, 'main');
  for (const name of ['Sheet A', 'Menu', 'Ask', 'Crop a photo', 'Scan', 'Reminder 7:13 AM']) {
    await press(page, name);
    await expectAccessible(page, '[role$="dialog"]');
    // Each dialog has to close before the next button can be pressed, so this also shows that
    // Escape works for all of them.
    await page.keyboard.press('Escape');
  }
  // The list of units exists only while the field is open, so it gets a scan of its own.
  await page.getByLabel('Unit').click();
  await expectAccessible(page, '[role="listbox"]');
});
