/**
 * Checks what the app shows while no source of market data can be reached, and then while the app's own server can't be
 * reached either.
 */
import type { Page, Request } from 'playwright-core';
import { expect, test, vi } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { openInBrowser } from '../open-in-browser';
import { WAIT_TIMEOUT_MS } from '../timeouts';
import { startOwnServer } from '../settings/settings-steps';
import { loadSampleDiary } from './sample-diary';
import { openPlace, closePlace, listPlaces } from './app-places';

declare const QZ: Required<Namespace>;

// Makes every connection of the server fail. Those of the page are blocked by `open`.
vi.mock('node:dns', async (original) => ({
  ...(await original<object>()),
  lookup: (host: string, _: unknown, done: (error: Error) => void) => setImmediate(done, new Error(`No ${host}`)),
}));

const SHOWN = { show: { free: true } };
const CONDITIONS = { items: { 'feature:library': SHOWN, 'feature:bot': SHOWN }, season: 'winter' };
const MADE_UP = /NaN|Infinity|undefined|null|−100(,0+)?\s?%|Рыночная цена|(?<![\d,]\s?)0\s\$/;
const SERVER_RETRIES = /Источник данных сейчас не отвечает/;

/**
 * The texts by which pages and sheets say that market data is missing. The test opens all pages, but only those sheets
 * that are listed here.
 */
const SAYS: Readonly<Record<string, RegExp>> = {
  overview: /Котировки недоступны/,
  assets: /нет котировки/,
  'mk-mcap': SERVER_RETRIES,
  'mk-difficulty': SERVER_RETRIES,
  'mk-etf': SERVER_RETRIES,
  'mk-fng': SERVER_RETRIES,
  'mk-liq': /Нет связи с биржами/,
  asset: /нет котировки.*Источник недоступен/s,
  'full-chart': /Нет данных/,
  buy: /Последняя известная цена/,
  'new-alert': /Последняя известная цена/,
};

/**
 * Opens a diary as after three days away: the last three days have no closing prices yet. The diary also has a share
 * that never had a quote, and shows amounts in rubles.
 */
async function comeBack(page: Page): Promise<void> {
  await loadSampleDiary(page);
  await page.evaluate(async () => {
    const doc = QZ.engine.get();
    const coin = QZ.engine.asset('PAXG');
    if (!doc || !coin) throw new Error('Nobody lives here');
    doc.days.splice(-3);
    doc.settings.displayCur = 'RUB';
    doc.assets.push({ ...coin, id: 'AAPL', ticker: 'AAPL', name: 'Apple', sym: null, source: 'tv', tv: 'NASDAQ:AAPL' });
    QZ.engine.set(doc);
    QZ.engine.addOp({ d: QZ.util.addDays(QZ.util.today(), -2), type: 'buy', asset: 'AAPL', qty: 10, price: 250 });
    await QZ.app.afterDataChange();
  });
  // The app checks the rates of the closed days in the background, and marks the days whose rates must be looked up
  // again.
  await page.waitForFunction(() => QZ.engine.get()?.days.every(({ rules }) => rules));
}

/**
 * Runs in the page: returns everything in the diary that contains prices or exchange rates, as one text that can be
 * compared later.
 */
function kept(): string {
  const doc = QZ.engine.get();
  const { fxCbr, fxBest } = doc?.settings ?? {};
  return JSON.stringify([doc?.days, doc?.ops, doc?.live, fxCbr, fxBest]);
}

/**
 * Runs in the page: returns "waits" while something is loading, otherwise "ready" and the visible text. A spinner
 * beside the message that a data source doesn't respond is ignored, because the server keeps trying.
 */
function seen(): string {
  const top = [...document.querySelectorAll<HTMLElement>('#view, .sheet.show, .chart-overlay')].at(-1);
  const waits = [...(top?.querySelectorAll('.skeleton, .spinner') ?? [])].some(
    (one) => one.checkVisibility() && !one.parentElement?.textContent?.includes('не отвечает'),
  );
  return waits ? 'waits' : `ready: ${top?.innerText}`;
}

/** The page's requests that have no response yet. */
const pendingRequests = new Set<Request>();

function recordPendingRequests(page: Page): void {
  page.on('request', (request) => pendingRequests.add(request));
  page.on('requestfinished', (request) => pendingRequests.delete(request));
  page.on('requestfailed', (request) => pendingRequests.delete(request));
}

/**
 * Waits until nothing in a place is loading and its text matches `says`, then returns this text. The page's clock is
 * moved forward, to skip the app's pauses between its attempts. The clock isn't moved during a request, because the app
 * would repeat a request that seems to take minutes, and ignore the response to the first.
 */
function settled(page: Page, name: string, says = /^/): Promise<string> {
  const look = async (): Promise<string> => {
    const text = await page.evaluate(seen);
    if (text.startsWith('ready') && says.test(text)) return text;
    if (pendingRequests.size === 0) await page.clock.fastForward(5000);
    throw new Error(`${name} ${text}`);
  };
  return vi.waitFor(look, WAIT_TIMEOUT_MS);
}

test('every page says which data is missing, none waits for ever, and no figure is invented or stored', async () => {
  const { address } = await startOwnServer(CONDITIONS, { simulated: false });
  const expected = /Failed to load resource|^tv /;
  const page = await openInBrowser({
    address,
    width: 390,
    skin: 'standard',
    reducedMotion: true,
    expected,
    clock: true,
  });
  await comeBack(page);
  const before = await page.evaluate(kept);
  await page.reload();
  await page.waitForSelector('#view[data-view]');
  recordPendingRequests(page);

  const places = (await listPlaces(page)).filter(({ name, shows }) => name in SAYS || shows.startsWith('#view'));
  for (const place of places) {
    await openPlace(page, place);
    expect.soft(await settled(page, place.name, SAYS[place.name]), place.name).not.toMatch(MADE_UP);
    await closePlace(page);
  }

  await page.route('**/v1/**', (route) => route.abort('connectionrefused'));
  for (const place of places.filter(({ name }) => /^(mk-etf|mk-liq|library)$/.test(name))) {
    await openPlace(page, place);
    await settled(page, place.name, /Нет связи с сервером/);
  }
  expect(await page.evaluate(kept)).toBe(before);
});
