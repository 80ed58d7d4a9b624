/** Live prices: figures that follow the market, the connection's state in the header, and the list of quotes. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { type PageOptions, openInBrowser } from '../open-in-browser';
import { freezePrices } from '../freeze-prices';

declare const QZ: Required<Namespace>;

/** Opens the app without blurred panels, which take seconds without a graphics card. */
function open(look: PageOptions = {}): Promise<Page> {
  return openInBrowser({ ...look, globals: { QZ_LOW_GPU: true } });
}

/** Opens the app with half a bitcoin that was deposited three days ago. Prices are requested every two seconds. */
async function holding(look: PageOptions = {}): Promise<Page> {
  const page = await open(look);
  await page.evaluate(() => {
    const { app, engine, util } = QZ;
    const settings = engine.get()?.settings;
    if (settings) Object.assign(settings, { pollSec: 2, setup: 'done' });
    engine.addAsset({ id: 'BTC', ticker: 'BTC', sym: 'BTCUSDT', cat: engine.FUND, kind: 'market' });
    engine.addOp({ d: util.addDays(util.today(), -3), type: 'deposit', asset: 'BTC', qty: 0.5, price: 90_000 });
    app.afterDataChange();
  });
  return page;
}

interface Shift {
  node: Node | null;
  previousRect: DOMRectReadOnly;
  currentRect: DOMRectReadOnly;
}

const value = (page: Page): Promise<number> => page.evaluate(() => QZ.app.live?.usd ?? 0);

test('the value moves with the market and nothing on the page shifts; finished days close by themselves', async () => {
  const page = await holding();
  await expect
    .poll(() => page.evaluate(() => QZ.engine.views().map(({ src }) => src)))
    .toEqual(['auto', 'auto', 'auto']);
  await page.waitForFunction(
    () => document.querySelector('#ov-quotes') && !document.querySelector('#ov-quotes .skeleton'),
  );
  const first = await value(page);
  expect(first).toBeGreaterThan(0);

  const shifts = page.evaluate(
    () =>
      new Promise<string[]>((done) => {
        const moved: string[] = [];
        new PerformanceObserver((list) => {
          for (const entry of list.getEntries() as (PerformanceEntry & { sources: Shift[] })[]) {
            // A figure that gets one more digit may move the arrow beside it by the width of that digit. Such small
            // horizontal shifts are allowed.
            const others = entry.sources.filter(
              ({ previousRect: before, currentRect: now }) =>
                before.top !== now.top || Math.abs(before.right - now.right) > 24,
            );
            moved.push(
              ...others.map(({ node }) =>
                node instanceof Element ? node.outerHTML.slice(0, 200) : String(node?.textContent),
              ),
            );
          }
        }).observe({ type: 'layout-shift' });
        setTimeout(() => done(moved), 8000);
      }),
  );
  await expect.poll(() => value(page)).not.toBe(first);
  expect(await shifts).toEqual([]);

  // Another update with the same time and prices must change nothing on the page.
  const written = await page.evaluate(() => {
    QZ.app.refreshLive();
    const changes = new MutationObserver(() => {});
    changes.observe(document.documentElement, {
      subtree: true,
      childList: true,
      characterData: true,
      attributes: true,
    });
    QZ.app.refreshLive();
    return changes.takeRecords().map(({ type, target }) => `${type} ${(target as Element).id || target.nodeName}`);
  });
  expect(written).toEqual([]);
});

test('the header says when the connection is gone, and when it is back', async () => {
  const page = await holding({ expected: /ERR_INTERNET_DISCONNECTED|Failed to load/ });
  const header = async (): Promise<string[]> => [
    await page.locator('#status-pill .st-1').innerText(),
    (await page.locator('#side-menu-btn [data-netdot]').getAttribute('class')) ?? '',
  ];
  await expect.poll(header).toEqual(['Рынок онлайн', 'brand-dot net-on']);
  await page.context().setOffline(true);
  await expect.poll(header).toEqual(['Нет связи', 'brand-dot net-off']);
  const last = await value(page);
  expect(last).toBeGreaterThan(0);
  await page.context().setOffline(false);
  await expect.poll(header).toEqual(['Рынок онлайн', 'brand-dot net-on']);
});

test('the Windows tray shows the value and today’s change', async () => {
  const page = await holding({ host: 'windows' });
  const told: string[] = [];
  page.on('console', (message) => {
    const [, text] = /^host trayStatus (.*)/.exec(message.text()) ?? [];
    if (text) told.push(text);
  });
  await expect.poll(() => told.at(-1)).toMatch(/^[\d\s]+,\d\d\s\$ · [+−]?\d+,\d\d% за день$/);
});

test('the quote list is put in order, and only what was saved counts', async () => {
  const page = await open();
  const side = (): Promise<string[]> => page.locator('#side-quotes .ell').allInnerTexts();
  const rows = page.locator('.edit-r');
  const row = (name: string) => rows.filter({ hasText: name });
  const top = page.locator('.sheet:not([inert])').last();
  const edit = async (): Promise<void> => {
    await page.evaluate(() => QZ.forms.quotesEditor?.());
    await page.locator('.sheet.show').waitFor();
  };
  await expect.poll(side).toHaveLength(7);

  await edit();
  await row('Nikkei').getByLabel('Удалить').click();
  await page.keyboard.press('Escape');
  await page.locator('.sheet').waitFor({ state: 'detached' });

  await edit();
  expect(await rows.count()).toBe(7);
  await row('S&P').getByLabel('Выше').click();
  await page.keyboard.press('Enter');
  expect((await rows.locator('.row-t').allInnerTexts()).slice(0, 3)).toEqual(['S&P 500', 'Nikkei 225', 'Nasdaq 100']);
  for (const name of ['Nikkei', 'Nasdaq', 'DXY', 'USTC', 'USDT / USD', 'Доллар США'])
    await row(name).getByLabel('Удалить').click();
  await page.getByText('Официальный курс USD/RUB').click();

  for (const [source, words] of [
    ['tv', 'aapl'],
    ['okx', 'btc-usdt'],
    ['okx', 'BTCUSDT'],
  ] as const) {
    await page.getByRole('button', { name: 'Добавить', exact: true }).click();
    await top.getByLabel('Источник').selectOption(source);
    await top.getByLabel('Поиск').fill(words);
    await top.locator('.found-r').first().click();
  }
  await page.getByRole('button', { name: 'Сохранить' }).click();
  const wanted = ['S&P 500', 'Доллар США', 'Apple Inc.', 'BTC'];
  await expect.poll(side).toEqual(wanted);
  await expect.poll(() => page.locator('#side-quotes b').allInnerTexts()).not.toContain('—');

  await page.evaluate(() => QZ.store.saveNow());
  await page.reload();
  await expect.poll(side).toEqual(wanted);
});

test('a table that is scrolled out of sight is up to date when it comes back', async () => {
  const page = await holding({ height: 600, clock: true });
  const row = page.locator('#ov-assets [data-asset=BTC]');
  await row.waitFor();
  await freezePrices(page);
  // Stops the page's timers, because any later update of the figures would also update the table.
  await page.clock.pauseAt(Date.now() + 60_000);
  const readRow = async (): Promise<string> => (await row.innerText()).replace(/\s/g, '');
  // The exchange's quote is changed and not the price of the asset, because this price is computed again when quotes of
  // shares or exchange rates arrive.
  const isShownAtOnce = (p: number): Promise<boolean> =>
    page.evaluate((p) => {
      QZ.app.quotes['aggregate:BTCUSDT'] = { p, ts: Date.now() };
      QZ.app.mapPrices();
      QZ.app.refreshLive();
      const text = document.querySelector<HTMLElement>('#ov-assets [data-asset=BTC]')?.innerText ?? '';
      return text.replace(/\s/g, '').includes(String(p));
    }, p);
  // A page that has just been drawn again learns only with the next frame that the table is out of sight. Until then,
  // it still shows each new price.
  let price = 12_345;
  await expect.poll(() => isShownAtOnce(++price)).toBe(false);
  await row.scrollIntoViewIfNeeded();
  await expect.poll(readRow).toContain(String(price));
  expect(await isShownAtOnce(54_321)).toBe(true);
});
