/**
 * Devices that reconnect with an outdated diary. What was deleted on another device meanwhile must stay deleted, and
 * outdated alerts must not go off.
 */
import type { Page } from 'playwright-core';
import { expect, inject, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { signInOtherDevice, createAccount, type SignedIn } from '../test-accounts';
import { openInBrowser } from '../open-in-browser';
import { getTopSheet } from './sign-in-steps';

declare const QZ: Required<Namespace>;

const KEY = 'aggregate:BTCUSDT';
const place = () => ({ address: inject('address'), dataDir: inject('dataDir') });

function device({ token, user, key }: SignedIn, width = 1440): Promise<Page> {
  const storage = { 'qz-aux-qz-account': { token, user, key } };
  return openInBrowser({
    storage,
    width,
    globals: { QZ_CLOUD_DELAY_MS: 50 },
    reducedMotion: true,
    expected: /ERR_|status of/,
  });
}

/** Divides the bitcoin price by ten in all quotes that the page receives after this call. */
async function crash(page: Page): Promise<void> {
  await page.route('**/v1/avg/quotes*', async (route) => {
    const answer = await route.fetch();
    const body = await answer.json();
    const bitcoin = body.quotes?.BTCUSDT;
    for (const name of ['p', 'price', 'last']) if (bitcoin?.[name]) bitcoin[name] /= 10;
    await route.fulfill({ response: answer, json: body });
  });
}

async function inStep(...pages: Page[]): Promise<void> {
  const revs = (): Promise<unknown[]> =>
    Promise.all(
      pages.map((page) =>
        page.evaluate(async () => {
          await QZ.cloud.check();
          const { rev, dirty, newer, conflict, error } = QZ.cloud.status();
          return dirty || newer || conflict || error ? Math.random() : rev;
        }),
      ),
    );
  await expect.poll(async () => new Set([...(await revs()), ...(await revs())]).size).toBe(1);
}

test('orders and alerts deleted on the phone stay deleted when a computer with an old diary reconnects', async () => {
  const account = await createAccount(place());
  const desk = await device(account);
  await desk.waitForFunction((key) => QZ.paper.livePrice(key) || (QZ.app.watchMarket(key), false), KEY);
  await desk.evaluate(async (key) => {
    const price = QZ.paper.livePrice(key) ?? 0;
    const asset = QZ.engine.ensureBuiltin('USDT')?.id;
    QZ.engine.addOp({ type: 'deposit', d: QZ.util.today(), asset, qty: 500, price: 1 });
    const bitcoin = QZ.engine.addAsset({ ticker: 'BTC', sym: 'BTCUSDT', source: 'aggregate', kind: 'market' })?.id;
    const demo = QZ.paper.demo();
    demo.fund(1e6);
    demo.place({ key, side: 'buy', type: 'limit', qty: 1, price: price / 2, mkt: price });
    for (const id of ['gone', 'moved'])
      QZ.alerts.saveRule(id, { type: 'price', asset: bitcoin, cond: 'below', value: price / 2, repeat: 'once' });
    await QZ.app.afterDataChange();
  }, KEY);
  const phone = await device(await signInOtherDevice(place(), account), 390);
  await inStep(desk, phone);
  await desk.close();

  const left = await phone.evaluate(async (key) => {
    const demo = QZ.paper.demo();
    demo.cancel(demo.openOrders()[0]?.id ?? '');
    demo.deposit(5000);
    const price = QZ.paper.livePrice(key) ?? 90_000;
    for (let n = 0; n < 5; n++) demo.place({ key, side: 'buy', qty: 1, mkt: price });
    QZ.alerts.remove('gone');
    QZ.alerts.saveRule('moved', { type: 'price', cond: 'below', value: price / 100, repeat: 'once' });
    await QZ.app.afterDataChange();
    return demo.d.fills.map(({ id }) => id);
  }, KEY);
  await inStep(phone);

  const again = await desk.context().newPage();
  await crash(again);
  // The app waits only some seconds for the account's data. The page's clock is slowed down, because a busy machine may
  // need longer.
  await again.addInitScript(() => {
    const { now } = Date;
    const began = now();
    Date.now = () => began + (now() - began) / 30;
  });
  await again.goto(place().address);
  await again.waitForFunction((key) => (QZ.paper.livePrice(key) ?? 1e9) < 50_000, KEY);
  await again.evaluate(async () => {
    for (let n = 0; n < 3; n++) await QZ.app.tick(true);
  });
  await inStep(again, phone);
  for (const page of [again, phone]) {
    const found = await page.evaluate(() => {
      const { fills, start } = QZ.paper.demo().d;
      const rules = QZ.alerts.rules().map(({ id, enabled }) => [id, enabled]);
      return [fills.map(({ id }) => id), start, rules, QZ.alerts.log().length];
    });
    expect(found).toEqual([left, 1_005_000, [['moved', true]], 0]);
  }
});

test('a new phone gets the diary without a question, and a wallet deleted there isn’t restored by a computer that is reading it', async () => {
  const account = await createAccount(place());
  const desk = await device(account);
  await desk.evaluate(async () => {
    QZ.engine.addOp({
      type: 'deposit',
      d: QZ.util.today(),
      asset: QZ.engine.ensureBuiltin('USDT')?.id,
      qty: 500,
      price: 1,
    });
    await QZ.app.afterDataChange();
    QZ.pf.create('Cold', { api: { ex: 'wallet', chain: 'btc', addr: 'bc1qdem0dem0dem0dem0', hint: 'bc1qde…dem0' } });
    await QZ.api.sync();
  });
  await inStep(desk);

  const phone = await openInBrowser({ width: 390, reducedMotion: true, expected: /ERR_|status of/ });
  const outcome = await phone.evaluate(
    async ({ token, user, key }) => {
      await QZ.app.setLanguage('en');
      const settings = QZ.engine.get()?.settings;
      Object.assign(settings ?? {}, { displayCur: 'RUB', theme: 'light' });
      QZ.app.save();
      Object.assign(QZ.server.account(), { token, user, key });
      QZ.server.saveAccount();
      return QZ.cloud.afterSignIn((await QZ.server.me()).backup);
    },
    await signInOtherDevice(place(), account),
  );
  expect([outcome, await getTopSheet(phone).count()]).toEqual(['restored', 0]);
  await inStep(desk, phone);

  const ofAccount = /\/v1\/(me|sync)/;
  await desk.context().route(ofAccount, (route) => route.abort());
  await phone.evaluate(() => {
    const wallet = QZ.pf.list().find(({ kind }) => kind === 'api');
    if (wallet) QZ.pf.remove(wallet.id);
  });
  await inStep(phone);
  await desk.evaluate(() => QZ.api.syncAfresh({ history: true }));
  await desk.context().unroute(ofAccount);
  await inStep(desk, phone);
  for (const page of [desk, phone]) expect(await page.evaluate(() => QZ.pf.count())).toBe(1);
});
