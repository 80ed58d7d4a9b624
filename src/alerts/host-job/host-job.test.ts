// @vitest-environment happy-dom
import { describe, expect, it, vi } from 'vitest';
import { createHost } from '../../../tests/fakes/simulated-host';
import { createCoin, createOperation } from '../../diary/fixture';
import type { StoredAlertRule } from '../../diary/document/alert-records';
import type { NewOperation, OperationType } from '../../diary/types';
import { HOUR } from '../../foundation/time/durations';
import { sleep } from '../../foundation/time/waiting';
import { $$ } from '../../foundation/ui/elements';
import { getDefaultExchangeSymbol } from './default-exchange';
import { createDiaryWithHoldings, NOON, createTestRule, startAlerts, installFakeClock } from '../fixture';

installFakeClock();

const android =
  (lacks: string[] = []) =>
  (own: object) =>
    createHost({ kind: 'android', lacks, ...own });
const price = (id: string, asset: string) =>
  createTestRule(id, { type: 'price', asset, cond: 'above', value: 1, repeat: 'once' });

/**
 * Creates a diary with these alerts and with assets from different price sources: coins from two exchanges, a coin with
 * the average price of all exchanges, a share and cash.
 */
function mixed(alerts: Parameters<typeof createDiaryWithHoldings>[0]) {
  const doc = createDiaryWithHoldings(alerts);
  Object.assign(doc.assets[2] ?? {}, { source: 'aggregate' });
  doc.assets.push(
    createCoin('SOL', { source: 'okx', sym: 'SOL-USDT', cat: 'ETH' }),
    createCoin('AAPL', { sym: null, source: 'tv', tv: 'NASDAQ:AAPL', cat: 'ETH' }),
  );
  doc.ops.push(
    ...['SOL', 'AAPL', 'USDT'].map((asset) => createOperation('2024-03-06', 'deposit', { asset, qty: 2, price: 1 })),
  );
  return doc;
}

it('the native host’s job gets the alerts that it can check and the assets whose prices it can load', async () => {
  const rules = [
    price('price', 'BTC'),
    { ...price('elsewhere', 'TON'), ticker: 'TON', sym: 'TONUSDT' },
    createTestRule('off', { type: 'jump', target: 'asset', asset: 'AAPL', window: 240, value: 5, enabled: false }),
    createTestRule('plan', { type: 'plan', value: 5 }),
    createTestRule('other', { type: 'value', value: 5, pf: 'another' }),
    createTestRule('my', { type: 'myMoves', h1: 5, h24: 0 }),
  ];
  const { alerts, app, asked } = await startAlerts(mixed(rules), android());
  Object.assign(app.prices, { BTC: { p: 50_000 }, ETH: { p: 2000 }, SOL: { p: 100 }, AAPL: { p: 200 } });
  alerts.sync();
  const job = JSON.parse(String(asked('syncAlerts')[0]));
  expect(job.alerts.map(({ id }: { id: string }) => id).join()).toBe(
    'price,elsewhere,my_BTC_h,my_ETH_h,my_SOL_h,my_AAPL_h',
  );
  expect(Object.keys(job.syms)).toEqual(['BTC', 'ETH', 'TON']);
  expect(job.jump.off).toEqual({ name: 'AAPL', wl: '4 часа', unit: 'price', tv: 'NASDAQ:AAPL' });
  expect(job).toMatchObject({
    v: 2,
    holdings: [
      { id: 'BTC', sym: 'BTCUSDT', q: 1 },
      { id: 'ETH', sym: 'ETHUSDT', q: 10 },
    ],
    cash: 602,
    prevUsd: expect.closeTo(70_006),
    prevPrices: { BTCUSDT: 50_000, ETHUSDT: 2000 },
    jump: { my_BTC_h: { mexc: 'BTCUSDT' } },
    desc: { off: 'AAPL ± 5,00% за 4 часа' },
    strings: { price: '{t}: цена {p} $', mon: expect.arrayContaining(['мая']) },
    token: null,
  });
});

it.each<[string, Partial<StoredAlertRule>, boolean]>([
  ['a coin of the job’s exchange', { target: 'asset', asset: 'BTC' }, true],
  ['a share in dollars', { target: 'asset', asset: 'AAPL' }, true],
  ['a share in rubles', { target: 'asset', asset: 'SBER' }, false],
  ['a coin of another exchange', { target: 'asset', asset: 'SOL' }, false],
  ['the ruble’s rate at another bank', { target: 'fx' }, false],
  ['a portfolio with coins', { target: 'portfolio' }, true],
  ['the plan', { type: 'plan' }, false],
])(
  'the form of an alert on %s says whether it is also checked while the app is closed',
  async (_, fields, isChecked) => {
    const doc = mixed([createTestRule('r', { type: 'jump', window: 60, value: 3, ...fields })]);
    doc.assets.push(createCoin('SBER', { sym: null, source: 'tv', tv: 'MOEX:SBER', cur: 'RUB' }));
    Object.assign(doc.settings, { fxMode: 'bestchange', fiats: { RUB: { bank: 105 } } });
    const { QZ } = await startAlerts(doc, android());
    QZ.forms?.alertForm?.('r');
    const text = $$('.alert-form').at(-1)?.textContent;
    expect(text).toMatch(isChecked ? 'Когда приложение закрыто' : 'Проверка идёт, пока приложение открыто.');
    expect(text?.includes('Когда приложение закрыто')).toBe(isChecked);
  },
);

it('a coin with a new ticker is polled under it, because the job counts a closed pair as worth nothing', () => {
  vi.setSystemTime(Date.UTC(2026, 6, 1));
  expect(getDefaultExchangeSymbol(createCoin('TON', { source: 'aggregate' }))).toBe('GRAMUSDT');
});

it('the job computes the same portfolio value as the app', async () => {
  const doc = mixed([]);
  doc.categories.push({ name: 'Bots', plan: 0, color: '#000000', manual: true });
  doc.assets.push(
    createCoin('OWN', { cat: 'ETH' }),
    createCoin('EARN', { cat: 'ETH', apiPx: { p: 3, ts: NOON } }),
    createCoin('ELSE', { cat: 'ETH', source: 'aggregate' }),
    createCoin('SHUT', { cat: 'ETH' }),
    createCoin('SBER', { cat: 'ETH', sym: null, source: 'tv', tv: 'MOEX:SBER', cur: 'RUB' }),
  );
  for (const asset of ['OWN', 'EARN', 'ELSE', 'SHUT', 'SBER']) {
    doc.ops.push(createOperation('2024-03-06', 'deposit', { asset, qty: 1000, price: 52 }));
  }
  // This sale exceeds the holdings, which leaves a debt.
  doc.ops.push(createOperation('2024-03-06', 'sell', { asset: 'ETH', qty: 12, price: 2000, cat: 'ETH' }));
  doc.ops.push(createOperation('2024-03-06', 'valuation', { cat: 'Bots', value: 900 }));
  const { alerts, app, asked, tick, market } = await startAlerts(doc, android());
  const value = () => {
    alerts.sync();
    const { holdings, cash, adj } = JSON.parse(String(asked('syncAlerts').at(-1)));
    // The job counts coins that its exchange doesn’t quote as worth nothing.
    const prices: Record<string, number> = market.prices;
    return holdings.reduce(
      (sum: number, { id, q }: { id: string; q: number }) => sum + q * (prices[id] ?? 0),
      cash + adj,
    );
  };
  // The values must also be equal before the first prices have arrived.
  app.refreshLive();
  expect(value()).toBeCloseTo(app.live?.usd ?? NaN);
  await tick({ BTC: 60_000 });
  app.prices['ELSE'] = { p: 7, venues: ['okx'] };
  app.prices['SHUT'] = { p: 9, late: true };
  app.refreshLive();
  expect(app.live?.usd).toBeGreaterThan(130_000);
  expect(value()).toBeCloseTo(app.live?.usd ?? NaN);
  // The exchange delists a coin, and a later start is offline, so that only closed days have prices.
  delete market.prices['BTC'];
  app.prices['BTC'] = { p: 60_000, venues: ['okx'] };
  value();
  for (const id of Object.keys(app.prices)) delete app.prices[id];
  app.refreshLive();
  expect(value()).toBeCloseTo(app.live?.usd ?? NaN);
});

it.each([
  ['stays in the job’s holdings if the job’s exchange returns no prices at all', ['okx'], true],
  ['leaves the job’s holdings if the job’s exchange returns prices of other coins only', ['mexc', 'okx'], false],
])('a coin with an average price %s', async (_, others, stays) => {
  const doc = createDiaryWithHoldings();
  Object.assign(doc.assets[1] ?? {}, { source: 'aggregate' });
  Object.assign(doc.assets[2] ?? {}, { source: 'aggregate' });
  const { alerts, asked, ex, tick } = await startAlerts(doc, android());
  const quote = { p: 1, open: null, ch24: null, excluded: [], count: 1, currency: 'USDT' as const, at: NOON };
  const last = { BTCUSDT: { venues: ['okx'], failures: ['mexc'] }, ETHUSDT: { venues: others, failures: [] } };
  vi.spyOn(ex, 'aggregateInfo').mockImplementation((symbol) => {
    const known = last[symbol as keyof typeof last];
    return known ? { ...quote, ...known, symbol, listings: [] } : null;
  });
  await tick();
  alerts.sync();
  const { holdings } = JSON.parse(String(asked('syncAlerts').at(-1)));
  expect(holdings.some(({ id }: { id: string }) => id === 'BTC')).toBe(stays);
});

const today = (type: OperationType, fields: Partial<NewOperation>) =>
  createOperation('2024-03-06', type, { price: 1, ...fields });

it.each([
  ['price changes only', [], 70_000],
  ['a reward', [today('income', { asset: 'ETH', qty: 1 })], 70_000],
  ['a deposit', [today('deposit', { asset: 'USDT', qty: 3000 })], 73_000],
  ['a withdrawal', [today('withdraw', { asset: 'ETH', qty: 5, price: 2200 })], 60_000],
  ['a withdrawal of most holdings', [today('withdraw', { asset: 'BTC', qty: 1, price: 55_000 })], 20_000],
  ['a sale of one asset for another', [today('sell', { asset: 'ETH', qty: 5, price: 2200, fund: 'USDT' })], 70_000],
])('the job computes the same change of the day as the app after %s', async (_, ops, began) => {
  const doc = createDiaryWithHoldings();
  doc.ops.push(...ops);
  const { alerts, app, asked, tick } = await startAlerts(doc, android());
  await tick({ BTC: 55_000, ETH: 2200 });
  alerts.sync();
  const { prevUsd } = JSON.parse(String(asked('syncAlerts').at(-1)));
  expect(prevUsd).toBeCloseTo(began);
  expect((app.live?.usd ?? 0) / prevUsd - 1).toBeCloseTo(app.live?.ret ?? NaN);
});

it('the change of the day of a portfolio that was created today starts from its first deposit', async () => {
  const doc = createDiaryWithHoldings([], {
    days: [],
    ops: [today('deposit', { asset: 'BTC', qty: 1, price: 50_000 })],
  });
  const { alerts, asked, tick } = await startAlerts(doc, android());
  await tick();
  alerts.sync();
  expect(JSON.parse(String(asked('syncAlerts').at(-1)))).toMatchObject({ prevUsd: 50_000, prevD: null });
});

it('the job uses the midnight price of a coin that is first held today, as the app does', async () => {
  const doc = createDiaryWithHoldings([createTestRule('day', { type: 'assetDay', asset: 'SOL', dir: 'up', value: 5 })]);
  doc.assets.push(createCoin('SOL', { cat: 'ETH' }));
  doc.ops.push(createOperation('2024-03-06', 'deposit', { asset: 'SOL', qty: 2, price: 100 }));
  const { alerts, asked, tick } = await startAlerts(doc, android());
  const { cacheMidnightPrice, getLastMidnight } = await import('../../app/days/day-change');
  cacheMidnightPrice('aggregate:SOLUSDT', getLastMidnight(), 100);
  expect(await tick({ SOL: 106 })).toEqual(['SOL: +6,00% за день']);
  alerts.sync();
  const job = JSON.parse(String(asked('syncAlerts').at(-1)));
  expect(job.prevPrices).toEqual({ BTCUSDT: 50_000, ETHUSDT: 2000, SOLUSDT: 100 });
});

const keepsReports = (own: object) => createHost({ kind: 'android', answer: { deleteFile: () => {} }, ...own });
/** Creates a report of fired alerts as the native host’s job writes it. The second entry has no alert id. */
const report = (...titles: string[]) =>
  JSON.stringify(titles.map((title, i) => ({ id: i === 1 ? undefined : 'p', t: NOON + i, title })));

describe('the job’s report', () => {
  it('is added to the history and to the alerts once', async () => {
    const doc = createDiaryWithHoldings([price('p', 'BTC'), createTestRule('my', { type: 'myMoves', h1: 5 })]);
    const { alerts, files, tick } = await startAlerts(doc, android());
    const t = NOON - HOUR;
    files.set(
      'alerts-fired.json',
      JSON.stringify([{ id: 'p', t, title: 'P', body: '' }, null, { id: 'my_ETH_h', t, title: 'M' }]),
    );
    alerts.pullNative();
    alerts.pullNative();
    expect(await tick()).toEqual(['P', 'M']);
    expect(alerts.list()).toMatchObject([
      { enabled: false, lastFired: t, firedDay: '2024-03-06' },
      { fired: { my_ETH_h: t } },
    ]);
    expect(alerts.unread()).toBe(1);
  });

  it('is added once even if the native host doesn’t delete the file, also after a restart', async () => {
    const doc = createDiaryWithHoldings([price('p', 'BTC')]);
    const titles = async (...steps: string[]) => {
      const { alerts, files } = await startAlerts(doc, keepsReports);
      for (const text of steps) {
        files.set('alerts-fired.json', text);
        alerts.pullNative();
        alerts.pullNative();
        // The file is emptied, so that the next start doesn’t add the report again after the history was cleared.
        expect(files.get('alerts-fired.json')).toBe('[]');
      }
      return alerts.log().map(({ title }) => title);
    };
    expect(await titles(report('A'), report('A', 'B'))).toEqual(['B', 'A']);
    expect(await titles(report('A', 'B'))).toEqual(['B', 'A']);
  });

  it.each([
    ['[{"id":"p","t":1', true],
    ['{"id":"p"}', false],
  ])('with the invalid content %s is ignored, and its file is kept: %s', async (text, stays) => {
    const { alerts, files } = await startAlerts(createDiaryWithHoldings(), android());
    files.set('alerts-fired.json', text);
    alerts.pullNative();
    expect([alerts.log(), files.has('alerts-fired.json')]).toEqual([[], stays]);
  });

  it('can say that background monitoring was stopped', async () => {
    const { alerts, files, QZ } = await startAlerts(createDiaryWithHoldings(), android());
    Object.assign(QZ, { server: { enabled: () => true, signedIn: () => false, tryBases: () => [] } });
    const states = [
      () => alerts.setWatch(true),
      () => files.set('watch-off.json', ''),
      () => alerts.setWatch(true),
    ].map((step) => {
      step();
      alerts.pullNative();
      return alerts.watchOn();
    });
    expect(states).toEqual([true, false, true]);
  });
});

it('an older native host shows a plain notification of a sharp move, and a failed permission request counts as denied', async () => {
  const { alerts, asked } = await startAlerts(
    createDiaryWithHoldings(),
    android(['notifyKind', 'requestNotifPermission']),
  );
  // The hash of this id is the most negative one.
  alerts.fire(createTestRule('polygenelubricants', { type: 'jump' }), 'Title', 'Body');
  expect([asked('notify'), await alerts.requestPermission()]).toEqual([[['83648', 'Title', 'Body']], 'denied']);
});

it('the server gets the alerts on coins of its exchange once after several changes, and again after a failure or for another user', async () => {
  const rules = ['BTC', 'SOL', 'AAPL', 'USDT'].map((asset) => price(asset, asset));
  rules.push(
    createTestRule('jump', { type: 'jump', target: 'asset', asset: 'ETH', value: 3, repeat: 'daily' }),
    createTestRule('fx', { type: 'jump', target: 'fx', value: 1 }),
  );
  const { alerts, asked, QZ } = await startAlerts(mixed(rules), android());
  const [user, features] = [{ id: 1 }, { alerts: false }];
  const setAlertRules = vi.fn<(rules: object[]) => Promise<void>>().mockRejectedValueOnce(new Error('silent'));
  const account = { signedIn: () => true, user: () => user, account: () => ({ token: 'secret' }), setAlertRules };
  Object.assign(QZ, {
    server: {
      enabled: () => true,
      tryBases: () => [],
      features: async () => features,
      featuresNow: () => features,
      ...account,
    },
  });
  const sent = async (): Promise<number> => {
    for (const ms of [1000, 1000, 10_000]) {
      alerts.sync();
      await vi.advanceTimersByTimeAsync(ms);
    }
    return setAlertRules.mock.calls.length;
  };
  expect(await sent()).toBe(0);
  features.alerts = true;
  expect([await sent(), await sent(), await sent()]).toEqual([1, 2, 2]);
  // The server has accepted that an alert was switched off, but its response is lost. The alert is switched on again
  // before the request fails.
  setAlertRules.mockImplementationOnce(async () => {
    await sleep(20_000);
    throw new Error('silent');
  });
  Object.assign(alerts.list()[0] ?? {}, { enabled: false });
  expect(await sent()).toBe(3);
  Object.assign(alerts.list()[0] ?? {}, { enabled: true });
  expect([await sent(), await sent()]).toEqual([3, 4]);
  user.id = 2;
  expect(await sent()).toBe(5);
  expect(setAlertRules).toHaveBeenLastCalledWith([
    { id: 'BTC', type: 'price', sym: 'BTCUSDT', cond: 'above', value: 1, repeat: 'once' },
    { id: 'jump', type: 'jump', sym: 'ETHUSDT', window: 15, value: 3, dir: 'any', repeat: 'day' },
  ]);
  expect(JSON.parse(String(asked('syncAlerts').at(-1)))).toMatchObject({
    token: 'secret',
    serverRules: ['BTC', 'jump'],
  });
  alerts.list().push(...Array.from({ length: 130 }, (_, i) => price(`more${i}`, 'BTC')));
  expect(alerts.serverRules()).toHaveLength(120);
});
