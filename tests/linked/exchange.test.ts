import type { Page } from 'playwright-core';
import { expect, inject, test } from 'vitest';
import { runAdminCommand } from '../../server/admin/commands';
import { createDemoKey } from '../../server/simulated/accounts/demo-keys';
import type { Namespace } from '../../src/foundation/qz';
import { createAccount } from '../test-accounts';
import { openInBrowser } from '../open-in-browser';
import {
  waitForConnection,
  enterAndConnect,
  chooseFromMenu,
  createLinkedPortfolio,
  clickInSheet,
  topSheet,
} from './linking-steps';
import { waitForToast } from '../toasts';

declare const QZ: Required<Namespace>;

const AMOUNT = '.sheet.show [data-f="amount"]';
const held = (page: Page) => page.evaluate(() => QZ.engine.qtyNow()['BTC'] ?? 0);
const hints = (page: Page) => page.evaluate(() => QZ.api.keys().map(({ hint }) => hint));

test('a key is connected, trades only when confirmed, and outlives a reload', async () => {
  const page = await openInBrowser({ host: 'android', width: 390, reducedMotion: true });
  await createLinkedPortfolio(page, 'api', 'Биржа');
  const key = createDemoKey('okx', 'trade');
  for (const [wrong, why] of [
    [{ ...key, secret: 'my-real-secret' }, 'Неверная подпись'],
    [{ ...key, key: 'nobody-knows-this-key' }, 'Ключа не существует'],
    [createDemoKey('okx', 'withdraw'), 'право на вывод'],
  ] as const) {
    await enterAndConnect(page, wrong);
    await topSheet(page).getByRole('alert').getByText(why).waitFor();
    expect(await page.evaluate(() => [QZ.pf.count(), QZ.api.keys().length])).toEqual([1, 0]);
  }
  await enterAndConnect(page, key);
  await waitForConnection(page);
  const before = await held(page);

  let agrees = true;
  const asked: string[] = [];
  page.on('dialog', (dialog) => {
    asked.push(dialog.message());
    void (agrees ? dialog.accept() : dialog.dismiss());
  });
  // If the native host never responds to its own dialog, the page must not stay covered.
  await page.evaluate(() => {
    const { QZAndroid: bridge } = globalThis as unknown as { QZAndroid: Record<string, (...args: unknown[]) => void> };
    const allow = bridge['vaultTradeAllow'];
    bridge['vaultTradeAllow'] = (...args) => {
      document.body.dataset['covered'] = String(document.querySelector('.loading-overlay') !== null);
      allow?.(...args);
    };
  });
  await chooseFromMenu(page, 'Разрешить торговлю…');
  await page.check('.sheet.show .chk-row input');
  await clickInSheet(page, 'Разрешить торговлю');
  await page.click('[data-apitrade]');
  expect(await page.getAttribute('body', 'data-covered')).toBe('false');
  await page.fill('.sheet.show [data-f="code"]', ' b-tc');
  await page.fill(AMOUNT, '1 00,5');
  // A market order takes an amount of money to buy and a number of coins to sell, so each keeps its own text.
  await clickInSheet(page, 'Продать');
  expect(await page.inputValue(AMOUNT)).toBe('');
  await page.fill(AMOUNT, '1000');
  await clickInSheet(page, 'Купить');
  expect(await page.inputValue(AMOUNT)).toBe('1 00,5');
  agrees = false;
  await clickInSheet(page, 'Отправить заявку…');
  await waitForToast(page, 'ничего не отправлено');
  expect(asked.at(-1)).toMatch(/BTC-USDT.*sz=100\.5\n/s);
  agrees = true;
  await clickInSheet(page, 'Отправить заявку…');
  await waitForToast(page, /Заявка отправлена · №\d+/);
  await expect.poll(() => held(page)).toBeGreaterThan(before);

  // The exchange accepts the order, but its response is lost.
  await clickInSheet(page, 'Лимитная');
  await page.fill(AMOUNT, '0,01');
  await page.fill('.sheet.show [data-f="px"]', '1000');
  await page.route('**/simulated/accounts', async (route) => {
    if (!route.request().postData()?.includes('POST /api')) return route.fallback();
    await route.fetch();
    await route.fulfill({ json: { status: 504, text: 'Gateway Time-out' } });
  });
  await clickInSheet(page, 'Отправить заявку…');
  await page.locator('.alert-sheet.show').getByText('запрос мог быть выполнен').waitFor();
  await page.unroute('**/simulated/accounts');
  await page.click('.alert-sheet.show .btn');
  expect(await page.inputValue(AMOUNT)).toBe('');
  await page.click('[data-au="cancel"]');
  await page.getByText('Нет открытых заявок').waitFor();

  const ids = () => page.evaluate(() => QZ.engine.get()?.ops.map(({ id }) => id) ?? []);
  const known = await ids();
  await page.reload();
  await page.waitForSelector('[data-apitrade]');
  await page.click('[data-apisync]');
  await waitForToast(page, /Данные обновлены|Новых операций/);
  const now = await ids();
  expect(now).toEqual(expect.arrayContaining(known));
  expect(new Set(now).size).toBe(now.length);
  expect(now.filter((id) => id.includes('-adj-'))).toEqual([]);

  // A key with trading permission is deleted together with its portfolio.
  await page.evaluate(() => QZ.pf.menu(QZ.pf.current()));
  await clickInSheet(page, 'Удалить');
  await page.click('.confirm-sheet.show .danger');
  await waitForToast(page, 'Портфель удалён');
  expect(await hints(page)).toEqual([]);
});

test('a key is replaced, revoked by the support, and its portfolio made an ordinary one', async () => {
  const dataDir = inject('dataDir');
  const { token, user, key } = await createAccount({ address: inject('address'), dataDir });
  const support = (command: string, ...words: string[]) =>
    runAdminCommand({ dataDir, simulated: true }, [command, user.mail, ...words]);
  const storage = { 'host:sealed/qz-account': { token, user, key } };
  const page = await openInBrowser({ host: 'windows', width: 600, height: 700, reducedMotion: true, storage });
  await page.evaluate(() => void QZ.apiui.connect({ name: 'Биржа' }));
  await enterAndConnect(page, createDemoKey('okx', 'trade'));
  await waitForConnection(page);
  const firstRead = await page.evaluate(() => QZ.api.link()?.lastOk ?? Infinity);
  await page.click('[data-apirelink]');
  await enterAndConnect(page, createDemoKey('okx', 'read'));
  await page.waitForFunction((before) => Number(QZ.api.link()?.lastOk) > before, firstRead);
  await waitForConnection(page);
  expect(await hints(page)).toEqual(['demo…read']);

  // While the file of a portfolio can't be read, no key may be deleted as unused, because that portfolio may need
  // it.
  const kept = await page.evaluate(
    async (stray) => {
      const file = `host:pf-${QZ.pf.others()[0]?.id}.json`;
      const text = localStorage.getItem(file) ?? '';
      await QZ.api.saveKey('binance', stray);
      return ['{', text].map((content) => {
        localStorage.setItem(file, content);
        QZ.apiui.forgetUnused();
        return QZ.api.keys().length;
      });
    },
    createDemoKey('binance', 'read'),
  );
  expect(kept).toEqual([2, 1]);

  const id = await page.evaluate(async () => (await Promise.all(QZ.api.keys().map(QZ.apiLinks.linkOf)))[0]?.id ?? '');
  const report = () => page.evaluate(() => QZ.apiLinks.report(true));
  const reported = () => report().then(() => support('links').match(/^\S+/gm));
  await expect.poll(reported).toEqual([id]);
  support('revoke', id);
  await page.evaluate(() => QZ.apiLinks.soon());
  await page.getByText('отключила привязку API биржи OKX').waitFor();
  await page.click('.alert-sheet.show .btn');
  await page.getByText('Ключ не подключён на этом устройстве').waitFor();
  expect(await hints(page)).toEqual([]);
  await expect.poll(() => support('links')).toBe('None.');

  const before = await held(page);
  await chooseFromMenu(page, 'Сделать обычным портфелем');
  await page.click('.confirm-sheet.show .danger');
  await page.waitForSelector('#ops-new');
  expect(await held(page)).toBe(before);
  expect(await page.evaluate(() => QZ.engine.get()?.apiWas)).toMatchObject({ ex: 'okx', hint: 'demo…read' });
});
