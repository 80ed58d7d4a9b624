import type { Locator, Page } from 'playwright-core';
import type { Namespace } from '../../src/foundation/qz';
import { type PageOptions, openInBrowser } from '../open-in-browser';

declare const QZ: Required<Namespace>;

/** Opens the app with the charts workspace, and adds bitcoin and ether to the portfolio. */
export async function openWorkspace(look: PageOptions = {}): Promise<Page> {
  const page = await openInBrowser({ workspace: true, reducedMotion: true, ...look });
  await page.waitForSelector('#splash', { state: 'detached' });
  await page.evaluate(async () => {
    const { app, engine, util } = QZ;
    for (const [id, qty, price] of [
      ['BTC', 0.5, 90_000],
      ['ETH', 2, 3000],
    ] as const) {
      engine.addAsset({ id, ticker: id, sym: `${id}USDT`, cat: engine.FUND, kind: 'market' });
      engine.addOp({ d: util.addDays(util.today(), -1), type: 'deposit', asset: id, qty, price });
    }
    await app.afterDataChange();
  });
  return page;
}

export async function restartApp(page: Page): Promise<void> {
  await page.reload();
  await page.waitForSelector('#view[data-view]');
  await page.waitForSelector('#splash', { state: 'detached' });
}

export const getButton = (page: Page, name: string): Locator => page.getByRole('button', { name, exact: true });
export const readTabTitles = (page: Page): Promise<string[]> => page.locator('.wtabs-list b').allInnerTexts();

/**
 * Waits until the active chart shows candles. If the exchanges don't respond at first, it shows the diary's daily
 * prices for up to a minute.
 */
export async function waitForCandles(page: Page): Promise<void> {
  await page.waitForFunction(() => {
    const widget = QZ.term.activeWidget();
    return widget?.['history']?.shownData === 'candles' && widget.chart.layout;
  });
}

/** Returns the title and the timeframe of each chart in the open tab, for example "BTC 4ч". */
export function listCharts(page: Page): Promise<string[]> {
  return page
    .locator('.tc-head')
    .evaluateAll((heads) =>
      heads.map((head) => ['.tc-name b', '[data-wtf]'].map((part) => head.querySelector(part)?.textContent).join(' ')),
    );
}

export async function dragHorizontally(page: Page, handle: Locator, dx: number): Promise<void> {
  const { x = 0, y = 0, width = 0, height = 0 } = (await handle.boundingBox()) ?? {};
  await page.mouse.move(x + width / 2, y + height / 2);
  await page.mouse.down();
  await page.mouse.move(x + width / 2 + dx, y + height / 2);
  await page.mouse.up();
}

/**
 * Counts the changes of the workspace's elements during a price update in which no price has changed. The charts aren't
 * counted.
 */
export function countIdleChanges(page: Page): Promise<number> {
  return page.evaluate(() => {
    const now = performance.now.bind(performance);
    const tick = (ms: number): void => {
      // The clock is moved far enough that the app updates the lists, too.
      performance.now = () => now() + ms;
      QZ.emit('live', QZ.app.live);
      performance.now = now;
    };
    tick(1000);
    const observer = new MutationObserver(() => {});
    for (const part of document.querySelectorAll('.wtabs, .term-bar, .tc-head, .term-side'))
      observer.observe(part, { subtree: true, childList: true, attributes: true, characterData: true });
    tick(2000);
    return observer.takeRecords().length;
  });
}
