/** Tests the settings pages: the search, the switches, exchange rates and the deletion of all data. */
import type { Page } from 'playwright-core';
import { expect, inject, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { createAccount } from '../test-accounts';
import { openInBrowser } from '../open-in-browser';
import { accessDiaryFiles, restartApp } from '../storage/browser-storage';
import { freezePrices } from '../freeze-prices';
import { recordHostCalls } from './settings-steps';
import { waitForToast } from '../toasts';

declare const QZ: Required<Namespace>;

const go = (page: Page, view: string) => page.evaluate((view) => QZ.app.go(view), view);
const settings = (page: Page) => page.evaluate(() => QZ.engine.get()?.settings);

/**
 * Starts to record which settings are highlighted, because a highlight lasts only a moment. Returns a function that
 * reads their keys.
 */
async function hearLit(page: Page): Promise<() => Promise<unknown>> {
  const keys = await page.evaluateHandle(() => {
    const keys = new Set<string | undefined>();
    new MutationObserver((changes) => {
      for (const { target } of changes)
        if (target instanceof HTMLElement && target.matches('.sought')) keys.add(target.dataset['key']);
    }).observe(document, { subtree: true, attributeFilter: ['class'] });
    return keys;
  });
  return () => keys.evaluate((lit) => [...lit]);
}

const deposit = (page: Page, note: string) =>
  page.evaluate((note) => {
    QZ.engine.ensureBuiltin('USDT');
    QZ.engine.addOp({ d: '2026-01-05', type: 'deposit', asset: 'USDT', qty: 100, note });
    return QZ.app.afterDataChange();
  }, note);

test('the search leads to a row; look, zone, scale and language change at once and outlive a restart', async () => {
  const page = await openInBrowser({ width: 390, path: '#settings' });
  await page.locator('#set-q').fill('UTC');
  const lit = await hearLit(page);
  await page.locator('[data-goto]').click();
  await expect.poll(lit).toEqual(['tz']);
  await page.locator('#tz-sel').selectOption('Asia/Tokyo');
  await waitForToast(page, 'Часовой пояс: UTC+09:00');
  await page.locator('[data-themeset="light"]').click();
  await page.locator('[data-scale="1.1"]').click();
  await page.locator('[data-langpick]').click();
  await page.getByText('English', { exact: true }).click();
  await page.getByText('Interface scale').waitFor();
  await restartApp(page);
  await page.locator('#env-back').click();
  expect(await page.locator('[data-grp="look"] small').innerText()).toMatch(/^Light · .+ · English · 110%$/);
  expect(await page.evaluate(() => [document.documentElement.dataset['theme'], QZ.util.fmtTime(0)])).toEqual([
    'light',
    '09:00:00',
  ]);
});

test('on Windows every search result leads to its row, and switches reach the host', async () => {
  const page = await openInBrowser({ host: 'windows', path: '#settings' });
  const calls = recordHostCalls(page);
  const missing = await page.evaluate(() => {
    const field = document.querySelector<HTMLInputElement>('#set-q');
    const places = ['Оформление', 'Валюта и курс', 'Котировки и связь', 'Портфель', 'О приложении'].flatMap((title) => {
      Object.assign(field ?? {}, { value: title });
      field?.dispatchEvent(new Event('input', { bubbles: true }));
      return QZ.ui.$$('[data-goto]').map(({ dataset }) => dataset['goto']?.split('|') ?? []);
    });
    const lost = places.filter(([group, key]) => {
      QZ.app.go(`set-${group}`);
      return !QZ.ui.$(`[data-key="${key}"]`);
    });
    return { enough: places.length > 15, lost };
  });
  expect(missing).toEqual({ enough: true, lost: [] });

  await go(page, 'set-quotes');
  for (const name of ['dtray', 'dauto', 'dauto', 'dauto', 'keepon']) await page.locator(`[data-${name}]`).click();
  await expect
    .poll(() => calls.filter((call) => /^(?:desktopSet (?:close|auto)|keepScreenOn true)/.test(call)))
    .toEqual([
      'desktopSet closeToTray false',
      ...[true, false, true].map((on) => `desktopSet autostart ${on}`),
      'keepScreenOn true',
    ]);
  expect(await page.locator('.toggle.on').count()).toBe(2);
});

test('a search result on the security page is highlighted, even if the page is drawn again while it opens', async () => {
  const place = { address: inject('address'), dataDir: inject('dataDir') };
  const { token, user, key } = await createAccount(place);
  const storage = { 'qz-aux-qz-account': { token, user, key } };
  const page = await openInBrowser({ width: 390, height: 600, path: '#settings', reducedMotion: true, storage });
  await page.locator('#set-q').fill('чужой');
  const row = page.locator('[data-key="sessions"]');
  const lit = await hearLit(page);
  await page.locator('[data-goto]').click();
  await page.evaluate(() => setTimeout(() => QZ.app.rerender(), 100));
  await expect.poll(lit).toEqual(['sessions']);
  await expect.poll(async () => (await row.boundingBox())?.y).toBeLessThan(500);
  await row.and(page.locator(':not(.sought)')).waitFor();

  // The fingerprint can be used only with a PIN. Without a PIN, the search for the fingerprint leads to the PIN's
  // setting.
  await page.evaluate(() => QZ.app.go('settings'));
  await page.locator('#set-q').fill('палец');
  await page.locator('[data-goto]').click();
  await expect.poll(lit).toEqual(['sessions', 'pin']);
});

test('without a connection the check and the archive say so', async () => {
  const page = await openInBrowser({ host: 'android', path: '#set-quotes', expected: /Failed to load/ });
  const calls = recordHostCalls(page);
  await page.locator('[data-keepon]').click();
  await expect.poll(() => calls).toContain('keepScreenOn true');
  await page.locator('[data-s="ping"]').click();
  await page.getByText(/Котировки доступны · \d+ мс · BTC/).waitFor();
  await page.route('**/v1/**', (route) => route.abort());
  await page.locator('[data-s="ping"]').click();
  await page.locator('#ping-res', { hasText: 'Ошибка: ' }).waitFor();
  // The app also updates the archive by itself. During such an update the button doesn't start another one, and the
  // running one may already have everything.
  await page.evaluate(() => QZ.candles.sync());
  // The simulated host has little room for candles. If the app has already downloaded too many, the message would be
  // about the missing room.
  await page.evaluate(() => QZ.candles.clear());
  await page.locator('[data-s="archsync"]').click();
  await waitForToast(page, 'Архив обновлён не полностью — ошибки: ');
});

test('a share quoted in euros keeps its value in euros when the user sets an exchange rate', async () => {
  const page = await openInBrowser({ path: '#set-money' });
  await page.evaluate(async () => {
    const share = { source: 'tv', kind: 'market', tv: 'XETR:SAP', cur: 'EUR' } as const;
    const { id } = QZ.engine.addAsset({ id: 'SAP', ticker: 'SAP', cat: 'BTC', ...share });
    const euros = { curList: ['EUR'], displayCur: 'EUR', fiats: { EUR: { src: 'manual', manual: 0.8 } } } as const;
    Object.assign(QZ.engine.get()?.settings ?? {}, euros);
    QZ.engine.addOp({ d: QZ.util.today(), type: 'deposit', asset: id, qty: 1, price: 200 });
    await QZ.app.afterDataChange();
    await QZ.app.tvTick();
    QZ.app.rerender();
  });
  await freezePrices(page);
  const worth = () =>
    page.evaluate(() => [(QZ.app.live?.usd ?? 0) * (QZ.engine.rate('EUR') ?? 0), QZ.app.tvq['XETR:SAP']?.p]);
  const [, quote = 0] = await worth();
  await page.locator('#fx-manual-EUR').fill('0,9 €');
  await page.locator('#fx-manual-EUR').press('Enter');
  await waitForToast(page, 'Курс сохранён');
  expect(await worth()).toEqual([expect.closeTo(quote ?? 0), quote]);
});

test('a manual ruble rate begins with the rate used so far', async () => {
  const page = await openInBrowser({ path: '#set-money' });
  // Both rates are read in one step, because a new rate may arrive at any time.
  const [before, after] = await page.evaluate(() => {
    QZ.engine.setFxLive('RUB', 'cb', { value: 78.25, date: '', ts: Date.now(), src: 'cbr' });
    const counted = QZ.engine.rate('RUB');
    document.querySelector<HTMLElement>('[data-fxmode="RUB|manual"]')?.click();
    return [counted, QZ.engine.rate('RUB')];
  });
  expect([await page.locator('#fx-manual').count(), after]).toEqual([1, expect.closeTo(before ?? 0, 3)]);
  expect(before).toBeLessThan(85);
});

test('a currency is added, with the rate of its bank, of the exchangers or of the user', async () => {
  const page = await openInBrowser({ path: '#set-money' });
  const source = () => page.evaluate(() => QZ.engine.fiatCfg('KZT').src);
  await page.locator('[data-curadd]').click();
  await page.locator('#cur-q').fill('тенге');
  await page.locator('[data-pick]').click();
  await page.locator('#cbr-info-KZT', { hasText: '₸ на ' }).waitFor();

  await page.locator('[data-fxmode="KZT|bestchange"]').click();
  await page.locator('.set-picker [data-close]').click();
  expect(await source()).toBe('cbr');
  await page.locator('[data-fxmode="KZT|bestchange"]').click();
  await page.locator('.sheet.show [data-pick]').first().click();
  await waitForToast(page, 'Курс BestChange: ');
  expect(await source()).toBe('bestchange');

  await page.locator('[data-fxmode="KZT|manual"]').click();
  await page.locator('#fx-manual-KZT').click();
  await page.keyboard.type('16.2');
  await page.evaluate(() => QZ.app.rerender());
  await page.evaluate(() => QZ.emit('diary:followed'));
  expect(await page.evaluate(() => QZ.engine.fiatCfg('KZT').manual)).toBeNull();
  await page.keyboard.type('50,5');
  await page.evaluate(() => QZ.app.rerender());
  // One click both ends the input and activates the currency.
  await page.locator('[data-dcur="KZT"]').click();
  await waitForToast(page, 'Курс сохранён');
  expect(await page.evaluate(() => [QZ.engine.rate('KZT'), QZ.app.displayCur()])).toEqual([16_250.5, 'KZT']);

  for (const code of ['USD', 'KZT', 'RUB']) await page.locator(`[data-curdel="${code}"]`).click();
  expect(await settings(page)).toMatchObject({ curList: ['BTC'], displayCur: 'BTC' });
  expect(await page.locator('[data-curdel], [data-fxcard]').count()).toBe(0);
});

test('a server without a list of banks is told in the person’s language, and asked again', async () => {
  const page = await openInBrowser({ expected: /Failed to load/ });
  const json = { code: 'source', error: 'The exchangers did not answer' };
  await page.route('**/v1/fx/banks*', (route) => route.fulfill({ status: 502, json }));
  await go(page, 'set-money');
  await page.locator('[data-fxbank]').click();
  await page.locator('.sheet.show', { hasText: 'Не загружен: нет ответа' }).locator('[data-close]').click();
  await page.unrouteAll();
  await page.locator('[data-fxbank]').click();
  expect(await page.locator('.sheet.show [data-pick][aria-current]').innerText()).toBe('Сбербанк');
});

test('a late rate from a bank that is no longer selected is ignored', async () => {
  const page = await openInBrowser({ path: '#set-money' });
  const kept = await page.evaluate(async () => {
    const answers: ((rate: { bank: number; sell: { rate: number }; at: number }) => void)[] = [];
    QZ.currency.bestRate = () =>
      new Promise((answer) => {
        answers.push(answer);
      });
    const refreshing = QZ.app.refreshFx(true);
    QZ.engine.setFiatCfg('RUB', { bank: 105 });
    answers[0]?.({ bank: 42, sell: { rate: 1 }, at: Date.now() });
    await refreshing;
    return [answers.length, QZ.engine.fxLive('RUB').best];
  });
  expect(kept).toEqual([1, null]);
});

async function wipe(page: Page, question: string): Promise<void> {
  await go(page, 'set-about');
  await page.locator('[data-s="wipe"]').click();
  await page.locator('.confirm-sheet', { hasText: question }).locator('.btn.danger').click();
}

test.each([undefined, 'android'] as const)(
  'portfolios are renamed and switched; deleting all data leaves nothing of them (%s)',
  async (host) => {
    const page = await openInBrowser({ path: '#set-portfolio', theme: 'light', ...(host && { host }) });
    await deposit(page, 'secret');
    await page.locator('#pf-name-in').fill('  secret name ');
    await page.keyboard.press('Enter');
    await page.locator('#pf-list', { hasText: 'secret name' }).waitFor();
    await page.evaluate(() => QZ.pf.create('Второй'));
    await deposit(page, 'secret too');
    await page.locator('[data-pftoggle]').click();
    await page.locator('[data-pfopen="main"]').click();
    await waitForToast(page, 'Открыт портфель «secret name»');
    expect(await page.locator('#pf-name-in').inputValue()).toBe('secret name');
    await page.evaluate(async () => {
      // These records must be deleted, too: an unread report of the background job, or a portfolio that is missing in a
      // damaged list.
      if (QZ.native.available) QZ.native.sync('writeFile', 'alerts-fired.json', '[{"title":"secret"}]');
      else QZ.store.saveAux('pf-lost', { settings: { portfolioName: 'secret' } });
      Object.assign(QZ.engine.get()?.settings ?? {}, { uiScale: 1.1, curList: ['EUR'] });
      QZ.app.applySettings();
      QZ.store.saveAux('qz-term', { tabs: ['secret'] });
      QZ.store.saveAux('qz-device', { id: 'stays' });
      await QZ.store.saveBig('qz-cloud-base-7', 'secret');
    });

    await wipe(page, 'Все портфели (2)');
    await waitForToast(page, 'Данные удалены');
    expect(await page.evaluate(() => document.documentElement.style.getPropertyValue('--scale'))).toBe('1');
    await restartApp(page);
    const left = JSON.stringify([await accessDiaryFiles(page), await page.evaluate(() => ({ ...localStorage }))]);
    expect([left.includes('secret'), left.includes('stays')]).toEqual([false, true]);
    expect(await page.evaluate(async () => [QZ.pf.count(), await QZ.store.bigNames()])).toEqual([1, []]);
    expect(await settings(page)).toMatchObject({
      theme: 'light',
      portfolioName: 'Основной',
      curList: ['USD', 'RUB', 'BTC'],
    });
  },
);

test('deleting all data also empties the browser’s other tabs and opens the set-up', async () => {
  const page = await openInBrowser({ firstStart: true, globals: { QZ_NO_TOUR: true } });
  await page.getByText('С чего начнём').waitFor();
  await page.evaluate(() => QZ.setup.close());
  await deposit(page, 'secret');
  const other = await page.context().newPage();
  await other.goto(page.url());
  await other.waitForFunction(() => 'QZ' in globalThis && QZ.app?.view && QZ.engine.get()?.ops.length === 1);
  // Only the leader tab may delete the files. After a click the app waits two seconds until its tab is the leader, and
  // on a busy machine the other tab may take longer to hand over. The new tab must be the leader first, because it
  // could otherwise become the leader after the key press.
  for (const tab of [other, page]) {
    await tab.keyboard.press('Shift');
    await tab.waitForFunction(() => QZ.store.leads());
  }
  await page.evaluate(() => {
    const clear = QZ.store.clear.bind(QZ.store);
    QZ.store.clear = async () => {
      const isCleared = await clear();
      Object.assign(globalThis, { wasSetupOpen: QZ.setup.isOpen() });
      return isCleared;
    };
  });
  await wipe(page, 'История, операции');
  await waitForToast(page, 'Данные удалены');
  // The set-up must be open before the storage has been cleared, because the synchronisation could otherwise ask which
  // data to keep.
  expect(await page.evaluate(() => [Reflect.get(globalThis, 'wasSetupOpen'), QZ.setup.isOpen()])).toEqual([true, true]);
  await other.waitForFunction(() => 'QZ' in globalThis && QZ.app?.view && QZ.engine.get()?.ops.length === 0);
  expect(JSON.stringify(await accessDiaryFiles(page))).not.toContain('secret');
});

test('deleting all data reports a file that couldn’t be deleted', async () => {
  const page = await openInBrowser({ host: 'android' });
  await page.evaluate(() => QZ.pf.create('Второй'));
  await page.evaluate(() => Object.assign(Reflect.get(globalThis, 'QZAndroid'), { deleteFile() {} }));
  await wipe(page, 'Все портфели (2)');
  await waitForToast(page, 'Не удалось удалить все данные');
  expect(await page.locator('.toast', { hasText: 'Данные удалены' }).count()).toBe(0);
});
