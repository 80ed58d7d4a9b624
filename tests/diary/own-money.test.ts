/** For a user whose display currency is the złoty, held złoty have neither gained nor lost. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { createClosedDay, createCoin, createDiary, createOperation, USDT } from '../../src/diary/fixture';
import type { Diary } from '../../src/diary/types';
import type { Namespace } from '../../src/foundation/qz';
import { addDays, getToday } from '../../src/foundation/time/days';
import { openInBrowser } from '../open-in-browser';

declare const QZ: Required<Namespace>;

const DAYS = 400;
const ago = (days: number) => addDays(getToday(), -days);
const perDollar = (day: number) => 3.8 + 0.4 * Math.sin(day / 9);

/**
 * Returns a diary with 100,000 złoty that were deposited more than a year ago. Since then, a dollar has cost between
 * 3.4 and 4.2 złoty.
 */
function untouched(): Diary {
  const doc = createDiary({
    assets: [
      { ...USDT },
      createCoin('PLN', { source: 'tv', tv: 'FX_IDC:PLNUSD', cur: 'USD', tvType: 'forex', sym: null }),
    ],
    ops: [createOperation(ago(DAYS), 'deposit', { asset: 'PLN', qty: 100_000, price: 1 / perDollar(DAYS) })],
    days: Array.from({ length: DAYS }, (_, at) =>
      createClosedDay(ago(DAYS - at), {}, { fx: 80, fxs: { PLN: perDollar(DAYS - at) } }),
    ),
  });
  const chosen = { curList: ['PLN'], displayCur: 'PLN', kpiCat: 'PLN', periodAnalytics: '1Y', setup: 'done' };
  // The card with the dollar's exchange rate is hidden, because that rate does change.
  Object.assign(doc.settings, chosen, { tourDone: true, analyticsHidden: ['fx'] });
  return doc;
}

/** Elements that aren't checked: the deposit itself and quotes of other instruments. */
const OTHERS = '[data-op], [data-quote], [data-inst]:not([data-inst*=PLN])';

/**
 * Returns every gain or loss that the page shows, except zeros and the elements in `OTHERS`, each with the text around
 * it.
 */
function changes(page: Page): Promise<string[]> {
  return page.evaluate((others) => {
    const coloured = [...document.querySelectorAll<HTMLElement>('#view :is(.pos, .neg)')];
    const told = coloured.filter((one) => /[+\u2212].*[1-9]/.test(one.innerText) && !one.closest(others));
    return told.map(({ innerText, parentElement }) => `${innerText} in ${parentElement?.innerText}`);
  }, OTHERS);
}

test('100,000 złoty held for a year show no gain and no loss on any page', async () => {
  // On a weekend a bank has no rate and responds with an error.
  const expected = /status of 502.*api\.nbp\.pl/;
  const page = await openInBrowser({
    width: 1440,
    height: 6000,
    skin: 'standard',
    reducedMotion: true,
    workspace: false,
    expected,
  });
  await page.waitForSelector('#splash', { state: 'detached' });
  await page.evaluate(async (doc) => {
    QZ.engine.set(doc);
    await QZ.app.afterDataChange();
  }, untouched());

  await expect.poll(() => page.locator('#kpi-fund-in').innerText()).toMatch(/За 30 дней\s+0,00\szł/);
  await page.locator('#ov-assets tbody tr').waitFor();
  expect(await changes(page)).toEqual([]);
  await page.locator('[data-asset=PLN]').first().click();
  await expect.poll(() => page.locator('.asset-price .pill').innerText()).toBe('0,00%');
  await page.evaluate(() => QZ.ui.closeTopSheet());
  for (const [id, shows] of [
    ['assets', 'tbody tr'],
    ['portfolio', '.card'],
    ['analytics', '[data-card=mtf] tbody tr'],
  ] as const) {
    await page.evaluate((name) => QZ.app.go(name), id);
    await page.locator(`#view[data-view=${id}] ${shows}`).first().waitFor();
    await expect.poll(() => page.locator('.an-body.waiting').count()).toBe(0);
    expect(await changes(page)).toEqual([]);
  }
});
