import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { openInBrowser } from '../open-in-browser';
import { waitForConnection, enterAndConnect, createLinkedPortfolio, clickInSheet, topSheet } from './linking-steps';
import { waitForToast } from '../toasts';

declare const QZ: Required<Namespace>;

const ADDRESS = `0x${'aB'.repeat(20)}`;
const NODES = '**/simulated/nodes/**';

test('an address fills a portfolio in a plain browser, and a failed reading changes nothing', async () => {
  const page = await openInBrowser({ width: 600, height: 700, reducedMotion: true, expected: /simulated\/nodes/ });
  const refused = (why: string) => topSheet(page).getByRole('alert').getByText(why).waitFor();
  const ops = () => page.evaluate(() => QZ.engine.get()?.ops ?? []);
  const asked: string[] = [];
  await page.route(NODES, (route) => {
    asked.push(route.request().url());
    return route.abort();
  });
  await createLinkedPortfolio(page, 'wallet', 'Кошелёк');
  await enterAndConnect(page, { addr: 'apple '.repeat(12) });
  await refused('сид-фразу');
  expect(asked).toEqual([]);
  await enterAndConnect(page, { addr: ADDRESS });
  await refused('Адрес не прочитан');
  expect(await page.evaluate(() => QZ.pf.count())).toBe(1);
  await page.unroute(NODES);
  await clickInSheet(page, 'Подключить');
  await waitForConnection(page);
  expect(await page.evaluate(() => QZ.api.link()?.n)).toBe(1);

  const read = await ops();
  expect(read.map(({ asset }) => asset)).toEqual(expect.arrayContaining(['ETH', 'BNB', 'POL']));
  await page.route(NODES, (route) => route.abort());
  await page.click('[data-apisync]');
  await page.locator('.api-state[data-state="err"]', { hasText: 'Нет соединения' }).waitFor();
  expect(await ops()).toEqual(read);

  await page.click('#ops-latest .row');
  await topSheet(page).getByText('Остаток до начала истории адреса. Операция пришла из блокчейна').waitFor();
  await clickInSheet(page, 'Закрыть');

  // Moving a coin to another category also moves its operations. Once the coin is removed from there, they return to
  // the portfolio's own category.
  const places = async () => new Set((await ops()).filter(({ asset }) => asset === 'BNB').map(({ cat }) => cat));
  await page.evaluate(() => QZ.apiui.setCat('BNB', 'Долгосрок'));
  expect(await places()).toEqual(new Set(['Долгосрок']));
  await page.evaluate(() => QZ.forms.categoryEditor?.('Долгосрок'));
  await page.click('[data-tick="BNB"]');
  await page.click('[data-tick="POL"]');
  await page.fill('.sheet.show input', 'Сети');
  await clickInSheet(page, 'Сохранить');
  await waitForToast(page, 'Категория сохранена');
  expect(await places()).toEqual(new Set(['EVM']));
  expect(await page.evaluate(() => QZ.engine.asset('POL')?.cat)).toBe('Сети');

  await page.evaluate(() => void QZ.apiui.wallet({ name: 'Тот же' }));
  await enterAndConnect(page, { addr: ADDRESS.toLowerCase() });
  await refused('Портфель этого адреса уже есть');

  // The operation can't be edited in a combined portfolio either.
  await page.evaluate(() => {
    while (QZ.ui.closeTopSheet());
    QZ.pf.create('Общий', { sum: QZ.pf.list().map(({ id }) => id) });
    QZ.app.go('operations');
  });
  await page.click('#ops-latest .row');
  await topSheet(page).getByText('Операция пришла из блокчейна и не меняется вручную.').waitFor();
});

test.each([
  ['S'.repeat(43), ['SOL', 'USDC', 'RAY']],
  [`0:${'1'.repeat(64)}`, ['TON', 'USDT', 'NOT']],
])('the tokens of %s are read although public nodes refuse some requests', async (addr, coins) => {
  const page = await openInBrowser({ width: 600, height: 700, reducedMotion: true, expected: /simulated\/nodes/ });
  await createLinkedPortfolio(page, 'wallet', 'Кошелёк');
  await enterAndConnect(page, { addr });
  await waitForConnection(page);
  const assets = await page.evaluate(() => QZ.engine.get()?.ops.map(({ asset }) => asset));
  expect(assets).toEqual(expect.arrayContaining(coins));
});
