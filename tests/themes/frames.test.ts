/**
 * An animated theme draws nothing while it is covered or hidden, and leaves no timers or canvases behind when another
 * theme is selected.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import type { ThemeModule } from '../../src/themes/stage/theme';
import { openInBrowser } from '../open-in-browser';
import { ANIMATED_THEMES, changeThemeSettings, selectTheme } from './animated-themes';

declare const QZ: Required<Namespace>;
/**
 * What `watch` records: the number of calls that drew on a theme's canvas, the themes' running timers, and the pictures
 * that are still loading.
 */
declare const seen: { strokes: number; timers: Set<number>; pictures: Set<HTMLImageElement> };

/**
 * Runs in the page: replaces the browser's functions for drawing, pictures and timers, so that `seen` records how the
 * themes use them.
 */
function watch(): void {
  const counted = { strokes: 0, timers: new Set<number>(), pictures: new Set<HTMLImageElement>() };
  const pen = CanvasRenderingContext2D.prototype;
  const layers = new WeakSet<object>();
  for (const name of ['clearRect', 'fillRect', 'drawImage'] as const) {
    const real = pen[name];
    pen[name] = function (this: CanvasRenderingContext2D, ...given: unknown[]) {
      if (this.canvas.closest('.fx-layer')) layers.add(this);
      if (layers.has(this)) counted.strokes++;
      Reflect.apply(real, this, given);
    };
  }
  window.Image = class extends Image {
    constructor(width?: number, height?: number) {
      super(width, height);
      counted.pictures.add(this);
      for (const end of ['load', 'error']) this.addEventListener(end, () => counted.pictures.delete(this));
    }
  };
  // All themes set their timers in one place of the script. The test finds this place by starting a preview with an
  // unusual duration.
  const set = window.setTimeout;
  const clear = window.clearTimeout;
  const odd = 987_654;
  let place: string | undefined;
  Object.assign(globalThis, {
    seen: counted,
    setTimeout(run: () => void, ms: number) {
      const caller = new Error().stack?.split('\n')[2];
      if (ms === odd) place = caller;
      const id: number = set(() => (counted.timers.delete(id), run()), ms);
      if (caller === place) counted.timers.add(id);
      return id;
    },
    clearTimeout: (id: number) => (counted.timers.delete(id), clear(id)),
  });
  QZ.app.setSkin('wallst');
  QZ.ws.preview('sun', odd);
  if (counted.timers.size !== 1) throw new Error('the themes’ timers are not seen');
}

let page: Page;
let close: () => Promise<void>;

beforeAll(async () => {
  const look = { width: 390, height: 600, city: true, globals: { QZ_LOW_GPU_FPS: 5 }, clock: true };
  page = await openInBrowser(look, (end) => (close = end));
  // Under the splash screen a theme is drawn whatever covers the page. On a fast machine the splash is still fading
  // here.
  await page.waitForSelector('#splash', { state: 'detached' });
  await page.evaluate(watch);
});
afterAll(() => close());

async function strokesIn(ms: number, poke = true): Promise<number> {
  await page.evaluate((kick) => {
    seen.strokes = 0;
    if (kick) QZ.emit('live', null);
  }, poke);
  await page.clock.runFor(ms);
  return page.evaluate(() => seen.strokes);
}

const COVERS: Record<string, (on: boolean) => void> = {
  'a sheet': (on) => void (on ? QZ.ui.sheet({ title: '' }) : QZ.onBack()),
  'an overlay': (on) => void (QZ.app.overlay = on ? { close() {} } : null),
  'the tray': (on) => QZ.ui.setHiddenWin(on),
};

const setPower = (power: string): Promise<void> =>
  page.evaluate((chosen) => {
    const theme = QZ.app.mood() as ThemeModule | null;
    if (theme) theme.cfg().power = chosen;
    theme?.apply();
  }, power);

const rootMarks = (): Promise<string[]> =>
  page.evaluate(() => [...document.documentElement.getAttributeNames(), ...document.documentElement.style].toSorted());

const PAINTED = ANIMATED_THEMES.filter(({ draws }) => draws !== 'never');

test.each(PAINTED)('$skin: nothing is drawn under a cover, whatever kicks, and it goes on after', async (living) => {
  await selectTheme(page, living);
  for (const [n, [name, cover]] of Object.entries(COVERS).entries()) {
    await page.evaluate(cover, true);
    await changeThemeSettings(page, { fixed: n % 2 ? 'rain' : 'gold' });
    expect(await strokesIn(1200), `under ${name}`).toBe(0);
    await page.evaluate(cover, false);
    expect(await strokesIn(1500, false), `after ${name}`).toBeGreaterThan(0);
  }
});

test.each(PAINTED)('$skin: with motion off there is no loop, and a resize draws the picture again', async (living) => {
  if (living.heaviest) await selectTheme(page, living).then(() => setPower('off'));
  else await page.emulateMedia({ reducedMotion: 'reduce' }).then(() => selectTheme(page, living));
  await expect.poll(() => strokesIn(1000, false)).toBe(0);
  await page.evaluate(() => dispatchEvent(new Event('resize')));
  expect(await page.evaluate(() => seen.strokes)).toBeGreaterThan(0);
  await page.emulateMedia({ reducedMotion: 'no-preference' });
  await setPower('normal');
});

test.each(ANIMATED_THEMES.filter(({ draws }) => draws !== 'always'))(
  '$skin: a settled mood costs no frame',
  async (living) => {
    await selectTheme(page, living);
    await changeThemeSettings(page, { fixed: living.heaviest });
    // Waits for all pictures, because they load in real time, which the page's simulated clock doesn't speed up, and
    // each one is drawn when it arrives.
    await page.waitForFunction(() => seen.pictures.size === 0);
    // A theme that draws again every few seconds has short pauses, too. So nothing may be drawn for twelve seconds.
    await expect
      .poll(async () => [await strokesIn(12_000), await page.evaluate(() => seen.timers.size)])
      .toEqual([0, 0]);
  },
);

test.each(PAINTED)('$skin: a change of skin leaves no timer, no surface and no mark', async (living) => {
  await page.evaluate(() => QZ.app.setSkin('wallst'));
  const before = await rootMarks();
  await selectTheme(page, living);
  await page.evaluate((mood) => (QZ.app.mood() as ThemeModule | null)?.preview(mood), living.heaviest);
  await page.clock.runFor(500);
  await page.evaluate(() => QZ.app.setSkin('wallst'));
  const left = await page.evaluate(() => [
    seen.timers.size,
    document.querySelectorAll('.fx-layer:not(.ws-back)').length,
  ]);
  expect([left, await strokesIn(1000), await rootMarks()]).toEqual([[0, 0], 0, before]);
});
