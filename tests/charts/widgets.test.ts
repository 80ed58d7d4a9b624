/** The charts of the portfolio, of a quote and of the official rate, on the simulated market. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { type PageOptions, openInBrowser } from '../open-in-browser';

declare const QZ: Required<Namespace>;

async function holding(look: PageOptions = {}): Promise<Page> {
  const page = await openInBrowser({ reducedMotion: true, globals: { QZ_LOW_GPU: true }, ...look });
  await page.waitForSelector('#splash', { state: 'detached' });
  await page.evaluate(() => {
    const { app, engine, util } = QZ;
    Object.assign(engine.get()?.settings ?? {}, { pollSec: 2, setup: 'done' });
    engine.addAsset({ id: 'BTC', ticker: 'BTC', sym: 'BTCUSDT', cat: engine.FUND, kind: 'market' });
    engine.addOp({ d: util.addDays(util.today(), -3), type: 'deposit', asset: 'BTC', qty: 0.5, price: 90_000 });
    void app.afterDataChange();
  });
  return page;
}

test("the overview's chart ends at the portfolio's value, and remembers what was chosen in full screen", async () => {
  const page = await holding();
  await page.locator('#ov-chart-card [data-ptype=line]').click();
  const endsAtTotal = (): Promise<boolean> =>
    page.evaluate(() => {
      const shown = document.querySelector('#ov-chart-card .chart-legend-tv b')?.textContent;
      return shown === QZ.util.money(QZ.app.live?.usd, 'USD', { dec: 2 });
    });
  await expect.poll(endsAtTotal).toBe(true);

  await page.getByRole('button', { name: 'Во весь экран' }).click();
  const overlay = page.getByRole('dialog', { name: 'Динамика портфеля' });
  await overlay.getByRole('button', { name: '1ч' }).click();
  await expect.poll(() => overlay.locator('.chart-legend-tv').innerText()).toContain('$');
  expect((await overlay.locator('canvas').boundingBox())?.height).toBeGreaterThan(750);
  await page.keyboard.press('Escape');
  expect(await overlay.count()).toBe(0);
  expect(await page.evaluate(() => QZ.engine.get()?.settings)).toMatchObject({ chartTf: '1h', chartType: 'line' });
});

test("a quote's chart knows the diary, turns to one exchange, and brings older candles when dragged", async () => {
  const page = await holding({ workspace: false });
  await page.evaluate(() => QZ.vc.quoteSheet({ src: 'aggregate', sym: 'BTCUSDT', name: 'Bitcoin' }));
  const note = () => page.locator('.chart-note').last().innerText();
  const count = (): Promise<number> => page.evaluate(() => QZ.vc.lastChart?.chart.points().length ?? 0);
  await expect.poll(note).toBe('Средняя цена бирж · BTCUSDT · 4ч');
  expect(await page.evaluate(() => QZ.vc.lastChart?.chart.data)).toMatchObject({
    marks: [{ side: 'in' }],
    refLines: [{ v: 90_000 }],
  });

  await page.locator('[data-afs]').click();
  await page.locator('.chart-overlay [data-avenue]').click();
  await page.getByRole('option', { name: 'OKX' }).click();
  await expect.poll(note).toBe('OKX · BTC-USDT · 4ч');
  const first = await count();
  // The chart can be dragged only after it has been drawn.
  await page.waitForFunction(() => QZ.vc.lastChart?.chart.layout);
  await page.mouse.move(200, 500);
  await page.mouse.down();
  await page.mouse.move(1100, 500, { steps: 3 });
  await page.mouse.up();
  await expect.poll(count).toBeGreaterThan(first + 400);

  await page.keyboard.press('Escape');
  expect([await page.locator('.chart-overlay').count(), await page.locator('.quote-chart canvas').count()]).toEqual([
    0, 1,
  ]);
});

test('the official rate has its line', async () => {
  const page = await openInBrowser({ reducedMotion: true, globals: { QZ_LOW_GPU: true } });
  await page.evaluate(() => QZ.vc.quoteSheet({ src: 'cbr', sym: 'USD', name: '' }));
  await expect
    .poll(() => page.locator('.chart-legend-tv').allInnerTexts())
    .toEqual([expect.stringMatching(/USD\/RUB\s\d+,\d\d\s₽/)]);
});

test('pages that are left while prices are loading do not stay in memory', async () => {
  const page = await holding({ width: 390 });
  const session = await page.context().newCDPSession(page);
  const look = (times: number): Promise<void> =>
    page.evaluate(async (count) => {
      for (let i = 0; i < 2 * count; i++) {
        QZ.app.go(i % 2 ? 'operations' : 'overview');
        await new Promise((done) => setTimeout(done, 50));
      }
    }, times);
  const nodes = async (): Promise<number> => {
    await session.send('HeapProfiler.collectGarbage');
    return (await session.send('Memory.getDOMCounters')).nodes;
  };
  // From here on, requests for prices and candles never get a response.
  await page.route(/\/v1\/(relay|avg\/candles)/, () => {});
  await page.evaluate(() => QZ.series.clearCache());
  await look(2);
  const before = await nodes();
  await look(10);
  await expect.poll(nodes).toBeLessThan(before + 2000);
});
