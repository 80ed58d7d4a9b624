/**
 * The autumn and winter themes: how they follow a change of the window's size, look in the light colour scheme, and
 * work without their pictures.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { openInBrowser } from '../open-in-browser';
import { changeThemeSettings, selectTheme } from './animated-themes';

declare const QZ: Required<Namespace>;

const marks = (page: Page) =>
  page.evaluate(() => {
    const { weather, wnIce, daytime } = document.documentElement.dataset;
    return [weather, wnIce, daytime].filter(Boolean).join(' ');
  });

/**
 * Returns whether a canvas is as wide as the window and has something drawn on its right half, which would be empty if
 * the canvas hadn't followed a change of the window's size.
 */
const painted = (page: Page, surface: string) =>
  page.locator(surface).evaluate((canvas: HTMLCanvasElement) => {
    const half = canvas.getContext('2d')?.getImageData(canvas.width / 2, 0, canvas.width / 2, 200);
    return canvas.width === innerWidth && half?.data.some(Boolean);
  });

test('with motion off the sky and the garland follow a resize, and each season leaves the other its marks', async () => {
  const page = await openInBrowser({ width: 390, reducedMotion: true });
  await selectTheme(page, { skin: 'winter', draws: 'always' });
  await changeThemeSettings(page, { fixed: 'storm', time: 'night' });
  expect([await marks(page), await page.locator('.wn-garland .b').count()]).toEqual(['storm 2 night', 12]);

  await page.setViewportSize({ width: 900, height: 700 });
  await expect.poll(() => page.locator('.wn-garland .b').count()).toBe(24);
  expect(await painted(page, '.wn-back')).toBe(true);
  const [bulbs, view] = [
    await page.locator('.wn-garland .b').nth(1).boundingBox(),
    await page.locator('#view').boundingBox(),
  ];
  expect(bulbs && view && bulbs.y + bulbs.height - view.y).toBeLessThan(3);

  await selectTheme(page, { skin: 'autumn', draws: 'always' });
  await changeThemeSettings(page, { fixed: 'sun', time: 'evening' });
  await page.evaluate(() => QZ.app.applyTheme());
  expect([await marks(page), await painted(page, '.fx-back')]).toEqual(['sun evening', true]);
  await page.evaluate(() => QZ.app.setSkin('standard'));
  expect([await marks(page), await page.locator('#wn-deco').count()]).toEqual(['', 0]);
});

test('in the light look a flake is seen on a white pane, where a white one would rub out digits', async () => {
  const page = await openInBrowser({ width: 390, theme: 'light', globals: { QZ_LOW_GPU_FPS: 30 } });
  await selectTheme(page, { skin: 'winter', draws: 'always' }, 'light');
  await changeThemeSettings(page, { fixed: 'clouds' });
  // Only flakes of this size have sharp edges. The pixel beside the centre is checked, because the centre is bright.
  const red = await page.waitForFunction(() => {
    if (QZ.snow.flakes().length < 6) QZ.snow.drop(6);
    const flake = QZ.snow.flakes().find(({ size, y }) => size > 3 && size < 5 && y > 20);
    const pen = document.querySelector<HTMLCanvasElement>('.wn-front')?.getContext('2d');
    const [r = 0, , , alpha = 0] = (flake && pen?.getImageData(flake.x + 2, flake.y, 1, 1).data) ?? [];
    return alpha > 150 && r;
  });
  expect(await red.jsonValue()).toBeLessThan(220);
});

test('without its sprite sheet the sleigh still flies and answers a press; a press melts a flake', async () => {
  const page = await openInBrowser({ width: 390, expected: /sprites\.webp/ });
  await page.route('**/sprites.webp', (route) => route.abort());
  await selectTheme(page, { skin: 'winter', draws: 'always' });
  const melted = await page.evaluate(() => {
    QZ.snow.drop(1);
    const { x, y } = QZ.snow.flakes().at(-1) ?? { x: 0, y: 0 };
    dispatchEvent(new PointerEvent('pointerdown', { clientX: x + 10, clientY: y }));
    return QZ.snow.flakes().filter(({ state }) => state === 2).length;
  });
  expect(melted).toBe(1);

  expect(await page.evaluate(() => [QZ.snow.sprites3d(), QZ.snow.santa()])).toEqual([false, true]);
  // Clicks along both edges, because Santa may come from either side. On a busy machine he may have flown past before
  // the first click, and then sets off again.
  await page.waitForFunction(() => {
    const state = QZ.snow.state();
    if (!('santa' in state && state.santa)) QZ.snow.santa();
    for (const clientX of [1, innerWidth - 1])
      for (let clientY = 40; clientY < 180; clientY += 30)
        dispatchEvent(new PointerEvent('pointerdown', { clientX, clientY }));
    return document.querySelector('#toast-root')?.textContent?.includes('Хо-хо-хо! С наступающим!');
  });
});

test('with motion off the app works although a background picture of the theme fails to load', async () => {
  const page = await openInBrowser({ width: 390, reducedMotion: true, expected: /winter-dark\.webp/ });
  await page.route('**/ground/winter-dark.webp', (route) => route.abort());
  await selectTheme(page, { skin: 'winter', draws: 'always' });
  // This script could not finish if the theme kept drawing without a pause.
  const answer = await page.waitForFunction((start) => Date.now() > start + 500, Date.now());
  expect(await answer.jsonValue()).toBe(true);
});
