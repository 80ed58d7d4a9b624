/** The animated Petersburg theme: its backgrounds, its splash screen, and how it works without its pictures. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { openInBrowser } from '../open-in-browser';
import { addHoldings } from './animated-themes';

declare const QZ: Required<Namespace>;

const PHONE = { width: 390, height: 700, city: true, reducedMotion: true };
const stateOf = (page: Page): Promise<Record<string, unknown>> => page.evaluate(() => QZ.spb.state());
const fetched = (page: Page): Promise<string> =>
  page.evaluate(() =>
    performance
      .getEntriesByType('resource')
      .map(({ name }) => name)
      .join(),
  );

async function shows(page: Page, wall: string, how: 'd3' | 'drawn' = 'd3'): Promise<void> {
  await page.waitForFunction(
    ([name, flag]) => {
      const state: Record<string, unknown> = QZ.spb.state();
      return state[flag] && String(state['sceneKey']).includes(`"${name}"`);
    },
    [wall, how] as const,
  );
}

test('each tab has its wallpaper until a person picks one for all; the drawn city is never fetched', async () => {
  const page = await openInBrowser(PHONE);
  await addHoldings(page);
  await shows(page, 'neva');
  expect(await page.getAttribute('html', 'data-place')).toBe('live');
  await page.evaluate(() => QZ.app.go('analytics'));
  await shows(page, 'spas');

  await page.evaluate(() => QZ.app.go('themes'));
  expect(await page.textContent('.th-tab-walls')).toContain('Операции · Невский проспект');
  await page.click('[data-th-perTab]');
  await page.click('[data-th-wall=yard]');
  await shows(page, 'yard');
  await page.waitForFunction(() => {
    const pictures = [...document.querySelectorAll<HTMLCanvasElement>('[data-wthumb] canvas')];
    return new Set(pictures.map((picture) => picture.toDataURL())).size === 6;
  });
  await page.click('[data-th-src=fixed]');
  await page.click('[data-th-pick=storm]');
  await page.evaluate(() => QZ.app.go('overview'));
  await page.waitForSelector('#kpi-total[data-tag="ДЕРЖИСЬ"]');
  expect(await stateOf(page)).toMatchObject({ wall: 'yard', drops: 0, cur: { cloud: 1 } });
  expect(await fetched(page)).not.toMatch(/\/city-/);
});

test('a saved entry leaves the city behind a phone’s overview where it was', async () => {
  const page = await openInBrowser(PHONE);
  await addHoldings(page);
  await shows(page, 'neva');
  const horizons = await page.evaluate(async () => {
    const { style } = document.documentElement;
    const seen = [style.getPropertyValue('--horizon')];
    const watch = new MutationObserver(() => seen.push(style.getPropertyValue('--horizon')));
    watch.observe(document.documentElement, { attributeFilter: ['style'] });
    QZ.engine.addOp({ d: QZ.util.today(), type: 'deposit', asset: 'USDT', qty: 5 });
    QZ.app.afterDataChange();
    await new Promise((done) => setTimeout(done, 500));
    return [...new Set(seen)];
  });
  expect(horizons).toEqual([expect.stringMatching(/^\d+px$/)]);
});

test('the place begins under the strip of tabs, no spire runs through the title, and the ship is fetched when the sails turn scarlet', async () => {
  const page = await openInBrowser({ city: true, reducedMotion: true });
  await addHoldings(page);
  await page.evaluate(() => {
    Object.assign(QZ.spb.cfg(), { src: 'fixed', fixed: 'sun', time: 'day' });
    QZ.spb.apply();
    QZ.app.go('settings');
  });
  await page.waitForFunction(() => {
    const state: Record<string, unknown> = QZ.spb.state();
    return /"alt":28.*pictures$/.test(String(state['sceneKey']));
  });
  expect((await stateOf(page))['sceneKey']).toMatch(/"top":40,"head":116,"covered":true/);
  expect(await fetched(page)).not.toMatch(/ship-/);
  // The sky has smooth colours, so a large difference between two neighbouring pixels means that a building stands
  // behind the title.
  const edge = await page.evaluate(() => {
    const canvas = document.querySelector<HTMLCanvasElement>('#spb-back');
    const title = document.querySelector('.brand-txt')?.getBoundingClientRect();
    if (!canvas || !title) throw new Error('no scene behind a title');
    const [width, height] = [Math.round(title.width), Math.round(title.height)];
    const pixels = canvas.getContext('2d')?.getImageData(title.x, title.y, width, height).data ?? [];
    return Math.max(
      ...[...pixels].map((value, at) => (at % (4 * width) < 4 ? 0 : Math.abs(value - (pixels[at - 4] ?? 0)))),
    );
  });
  expect(edge).toBeLessThan(12);

  const ship = page.waitForResponse(/ship-day/);
  await page.evaluate(() => (Object.assign(QZ.spb.cfg(), { fixed: 'gold' }), QZ.spb.apply()));
  await ship;
  expect(await stateOf(page)).toMatchObject({ ship: true });
});

test('without any picture, each background is still drawn and animated', async () => {
  const page = await openInBrowser({ ...PHONE, expected: /spb3d/ });
  await page.route(/spb3d/, (route) => route.abort());
  await page.reload();
  await page.waitForSelector('#spb-back');
  for (const [n, [wall]] of (await page.evaluate(() => QZ.spb.WALLS)).entries()) {
    const settings = { wall, perTab: false, src: 'fixed', fixed: n % 2 ? 'storm' : 'gold', time: 'night' };
    await page.evaluate((chosen) => (Object.assign(QZ.spb.cfg(), chosen), QZ.spb.apply()), settings);
    await shows(page, wall, 'drawn');
  }
  expect(await fetched(page)).toMatch(/\/city-/);
});

test('the splash is a white night in the light look too, with a line about the city', async () => {
  const page = await openInBrowser({ ...PHONE, theme: 'light', globals: { QZ_SPLASH_MS: 60_000 } });
  // Waits until the scene is drawn. In the part that is checked, the bridge's lamps are the only bright points.
  await page.waitForFunction(() => {
    const canvas = document.querySelector<HTMLCanvasElement>('.spb-splash canvas');
    const pixels = canvas?.getContext('2d')?.getImageData(0, canvas.height / 2, canvas.width, canvas.height / 4);
    return pixels?.data.some((value, at) => at % 4 === 1 && value > 220);
  });
  expect(await page.$eval('.spb-quote', (quote) => getComputedStyle(quote).color)).toBe('rgb(245, 239, 227)');
});
