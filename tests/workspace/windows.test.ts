/**
 * Tests the parts of the charts workspace that only the Windows program has, such as the favourites panel and the
 * portfolio table. The first test starts with damaged stored data.
 */
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import {
  openWorkspace,
  getButton,
  listCharts,
  dragHorizontally,
  restartApp,
  readTabTitles,
  countIdleChanges,
} from './workspace-steps';
import { waitForToast } from '../toasts';

declare const QZ: Required<Namespace>;

const MARKUP = '"><img src=x onerror=console.error(1)>';
const SPOILT = { src: 'tv', sym: 'TVC:SPX', name: MARKUP, sub2: MARKUP, logo: MARKUP, cur: {} };
const storage = {
  'host:qz-term.json': {
    tabs: [{ id: MARKUP, lay: '4', cells: [{ q: SPOILT, tf: 'constructor' }, { a: 'gone' }] }, 7],
  },
  'host:qz-cols.json': { list: { w: 'wide', vis: [] }, port: null },
};

test('favourites are added, marked, sorted and opened; the portfolio is grouped; both keep their columns', async () => {
  const page = await openWorkspace({ host: 'windows', storage });
  await page.evaluate(
    (q) =>
      Object.assign(QZ.engine.get()?.settings ?? {}, { watchlist: { groups: [{ name: q.name, items: [{ q }, 1] }] } }),
    SPOILT,
  );
  const row = (text: string) => page.locator('.wl-row', { hasText: text });
  const groups = () =>
    page
      .locator('.wl-group')
      .evaluateAll((all) => all.map((one) => [...one.querySelectorAll('b')].map((b) => b.textContent)));
  await page.locator('.wtabs-list [role=tab]').click();
  expect([await readTabTitles(page), await groups()]).toEqual([[MARKUP], [[MARKUP, MARKUP]]]);

  await getButton(page, 'Создать раздел').click();
  await page.keyboard.type('Монеты');
  await page.keyboard.press('Enter');
  await getButton(page, 'Добавьте инструмент в раздел').click();
  await getButton(page, 'Криптовалюта').click();
  await page.locator('[data-choose]', { hasText: 'Dogecoin' }).click();
  await page.evaluate(() => QZ.term.open({ a: 'BTC' }, { here: true }));
  await page.locator('.tc-head [data-wstar]').click();
  await row('BTC').dragTo(row('DOGE'), { targetPosition: { x: 100, y: 5 } });
  await row('BTC').locator('[data-wlmark]').click();
  await page.getByRole('menuitemradio', { name: 'Синяя' }).click();
  await page
    .locator('.wl-head')
    .last()
    .dragTo(page.locator('.wl-head').first(), { targetPosition: { x: 100, y: 5 } });
  await row('DOGE').locator('[data-wlopen]').click();
  await expect.poll(() => page.locator('.wl-row.on').innerText()).toMatch(/DOGE[^]*\$[^]*%/);
  expect(await countIdleChanges(page)).toBe(0);
  await dragHorizontally(page, page.locator('[data-kcr=price]'), -30);
  await page.locator('[data-kc=chg]').click({ button: 'right' });
  await page.getByLabel('Изменение за день в деньгах').uncheck();
  await page.keyboard.press('Escape');
  await getButton(page, 'Информация об инструменте').click();
  await page.locator('.sheet', { hasText: 'Котировки доступны на' }).waitFor();
  await page.keyboard.press('Escape');

  const assets = () => page.locator('.tp-rows b').allInnerTexts();
  await page.locator('[data-wmode=port]').click();
  await expect.poll(assets).toEqual(['BTC', 'ETH']);
  await page.locator('[data-opens="a:ETH"]').click();
  // The new deposit changes the order of the rows. The row with the focus must keep it.
  await page.evaluate(() => {
    QZ.engine.addOp({ d: QZ.util.today(), type: 'deposit', asset: 'ETH', qty: 1000, price: 3000 });
    QZ.app.refreshLive();
  });
  await expect.poll(assets).toEqual(['ETH', 'BTC']);
  expect(await page.locator('[data-opens="a:ETH"]:focus').count()).toBe(1);
  await page.locator('[data-kcsort=value] button').click();
  await page.locator('[data-uipick=tpgroup]').click();
  await page.getByRole('option', { name: 'По категориям' }).click();
  await dragHorizontally(page, page.locator('[data-tsresize]'), -60);
  expect(await countIdleChanges(page)).toBe(0);
  await page.waitForFunction(() => QZ.term.activeWidget()?.chart.layout);
  await getButton(page, 'Снимок графика').click();
  await waitForToast(page, 'в «Изображения»');

  await restartApp(page);
  await page.keyboard.press('Control+Shift+Tab');
  await expect.poll(assets).toEqual(['Валютный фонд', 'BTC', 'ETH']);
  await page.locator('[data-wmode=list]').click();
  expect(await groups()).toEqual([
    ['Монеты', 'BTC', 'DOGE'],
    [MARKUP, MARKUP],
  ]);
  expect(await page.locator('.wl-row.marked b').innerText()).toBe('BTC');
  expect(
    await page
      .locator('.watchlist')
      .evaluate((list) => [list.parentElement?.offsetWidth, list.style.getPropertyValue('--cols')]),
  ).toEqual([420, 'minmax(78px, 1fr) 100px 56px']);
  await page.keyboard.press('Escape');
  expect(await listCharts(page)).toEqual(['ETH 4ч']);
  await page.keyboard.press('Control+w');
  expect(await readTabTitles(page)).toEqual([]);
});

test('the close button of a layer lies below the window’s own buttons and the area that drags it', async () => {
  const page = await openWorkspace({ host: 'windows' });
  const top = async (selector: string): Promise<number> => (await page.locator(selector).boundingBox())?.y ?? 0;
  const { height: head = NaN } = (await page.locator('.wtabs').boundingBox()) ?? {};
  await page.evaluate(() => {
    QZ.app.drawer.open();
    QZ.vc.fullscreenChart?.('Chart', () => ({}));
    // This is a shortened form of the markup with which the community shows an image.
    document.body.insertAdjacentHTML('beforeend', '<div class="viewer"><button class="viewer-x">×</button></div>');
  });
  const ways = await Promise.all(['.chart-overlay [data-close]', '.viewer-x', '.drawer [data-menu-close]'].map(top));
  expect(Math.min(...ways)).toBeGreaterThanOrEqual(head);

  // The next check is about a sheet that is pulled up to its full height.
  await page.evaluate(() => {
    document.querySelector('.viewer')?.remove();
    QZ.app.drawer.close();
  });
  await page.keyboard.press('Escape');
  await page.evaluate(() => QZ.forms.alertsSheet?.());
  await page.hover('.sheet.show .sheet-head', { position: { x: 60, y: 12 } });
  await page.mouse.down();
  await page.mouse.move(700, 1, { steps: 3 });
  await page.mouse.up();
  await expect.poll(() => top('.sheet.show')).toBe(head);
});
