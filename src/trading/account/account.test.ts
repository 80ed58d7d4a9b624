import { describe, expect, test } from 'vitest';
import { DAY } from '../../foundation/time/durations';
import { PaperAccount } from './account';
import { createFundedAccount, INSTRUMENT_KEY, placeMarketOrder } from './fixture';
import { listenForPaperAccountChanges } from './account-events';
import { createPaperRecord } from './record';
import { createFillMessage } from './texts';
import type { MarginMode, OrderRequest } from './types';

const OTHER = 'aggregate:ETHUSDT';

function standing(account: PaperAccount): unknown[] {
  return account.openOrders().map(({ role, side, qty, price }) => [role ?? side, qty, price]);
}

describe('orders', () => {
  test('an order that reverses a position realises its result and cancels the stop loss and take profit of the old side', () => {
    const account = createFundedAccount(1000, { fee: 0.1 });
    placeMarketOrder(account, 'buy', 1, 100, { tp: 150, sl: 50 });
    account.setMargin(5);
    expect(placeMarketOrder(account, 'sell', 3, 110, { sl: 120 }).fill).toMatchObject({ pnl: 10, fee: 0.33, lev: 5 });
    expect(account.position(INSTRUMENT_KEY)).toMatchObject({ qty: -2, avg: 110, lev: 5 });
    expect(account.d.cash).toBeCloseTo(1009.57, 9);
    expect(standing(account)).toEqual([['sl', 2, 120]]);
    placeMarketOrder(account, 'buy', 1, 110, { tp: 130, sl: 90 });
    expect(standing(account)).toEqual([['sl', 2, 120]]);
  });

  test.each<[Partial<OrderRequest>, string]>([
    [{ qty: 4e-9 }, 'Введите количество'],
    [{ qty: Infinity }, 'Введите количество'],
    [{ mkt: null }, 'Нет текущей цены'],
    [{ type: 'limit', price: NaN }, 'Введите цену'],
    [{ sl: NaN }, 'Введите цену'],
    [{ tp: 100 }, 'Тейк-профит должен'],
    [{ side: 'sell', sl: 99 }, 'Стоп-лосс должен'],
    [{ qty: 10.01 }, 'Недостаточно средств'],
  ])('%o is rejected and changes nothing', (request, error) => {
    const account = createFundedAccount(1000);
    const before = structuredClone(account.d);
    expect(placeMarketOrder(account, 'buy', 1, 100, request).error).toContain(error);
    expect(account.d).toEqual(before);
  });

  test.each([
    ['stop', 'buy', [104, 105, 103], 103],
    ['stop', 'buy', [99, 102, 98], 100],
    ['stop', 'sell', [96, 97, 95], 97],
    ['stop', 'sell', [101, 102, 100.5], undefined],
    ['limit', 'buy', [97, 97, 97], 97],
    ['limit', 'buy', [98, 99, 97], 100],
    ['limit', 'sell', [103, 103, 103], 103],
    ['limit', 'sell', [98, 99, 97], undefined],
  ] as const)('a %s %s order at 100 with the prices %j fills at %s', (type, side, [price, hi, lo], filled) => {
    const account = createFundedAccount(1000);
    account.place({ key: INSTRUMENT_KEY, side, type, price: 100, qty: 1 });
    expect(account.tick(INSTRUMENT_KEY, price, hi, lo)[0]?.price).toBe(filled);
  });

  test.each([0.123456785, 1 / 3, 4_123_456_789.123457])('a take profit closes the whole position of %d', (qty) => {
    const account = createFundedAccount(1e12);
    placeMarketOrder(account, 'buy', qty, 100, { tp: 110, sl: 90 });
    expect(account.tick(INSTRUMENT_KEY, 100, 111, 89)).toMatchObject([{ price: 110 }]);
    expect([account.position(INSTRUMENT_KEY), standing(account)]).toEqual([null, []]);
  });

  test('the stop loss and take profit of a position cover all of it, those of an order only its own quantity', () => {
    const account = createFundedAccount(1000);
    for (const sl of [90, 91]) placeMarketOrder(account, 'buy', 1, 100, { tp: 110, sl });
    expect(account.bracket(INSTRUMENT_KEY, { tp: 120, sl: 101 }, 100).ok).toBe(false);
    expect(account.bracket(INSTRUMENT_KEY, { sl: NaN }, 100).ok).toBe(false);
    account.bracket(INSTRUMENT_KEY, { tp: 120 }, 100);
    expect(standing(account)).toEqual([
      ['tp', 2, 120],
      ['sl', 1, 90],
      ['sl', 1, 91],
    ]);
    account.bracket(INSTRUMENT_KEY, { sl: 0 }, 100);
    expect(standing(account)).toEqual([['tp', 2, 120]]);
  });

  test('the stop loss of the whole position stays for the rest after the take profit of a part has filled', () => {
    const account = createFundedAccount(1000);
    for (const tp of [110, 120]) placeMarketOrder(account, 'buy', 1, 100, { tp, sl: 90 });
    account.bracket(INSTRUMENT_KEY, { sl: 95 }, 100);
    account.tick(INSTRUMENT_KEY, 110);
    expect(standing(account)).toEqual([
      ['sl', 1, 95],
      ['tp', 1, 120],
    ]);
    expect([account.tick(INSTRUMENT_KEY, 94).length, account.position(INSTRUMENT_KEY)]).toEqual([1, null]);
  });

  test('a pending order is paid for with the leverage that it was placed with', () => {
    const account = createFundedAccount(100, { lev: 10 });
    const limit = (qty: number) => placeMarketOrder(account, 'buy', qty, 100, { type: 'limit', price: 95 });
    const orders = [limit(10), limit(10)].map(({ order }) => order);
    account.setMargin(1);
    expect(account.tick(INSTRUMENT_KEY, 95).cancelled).toBe(1);
    expect(orders).toMatchObject([{ status: 'filled' }, { status: 'cancelled', why: 'funds' }]);
  });

  test('placing an order returns the error or the fill of that order only', () => {
    const account = createFundedAccount(100);
    expect(placeMarketOrder(account, 'sell', 1, 200, { type: 'limit', price: 100 }).error).toContain(
      'Недостаточно средств',
    );
    const far = placeMarketOrder(account, 'buy', 0.5, 100, { type: 'limit', price: 90 }).order;
    const farther = placeMarketOrder(account, 'buy', 0.1, 80, { type: 'limit', price: 50 });
    expect([far?.status, farther.ok, farther.fill]).toEqual(['filled', true, undefined]);
    const id = farther.order?.id ?? '';
    expect(account.modify(id, { qty: 1e-9 }).ok).toBe(false);
    expect(account.modify(id, { price: 85, qty: 5 }, 80).error).toContain('Недостаточно средств');
  });

  test('a pending order can be moved only to a price at which it could be placed', () => {
    const account = createFundedAccount(1000);
    const { order } = placeMarketOrder(account, 'buy', 1, 100, { type: 'limit', price: 90, tp: 95, sl: 80 });
    const errors = [79, 80, 95, 85].map((price) => account.modify(order?.id ?? '', { price }, 100).error?.slice(0, 9));
    expect([errors, standing(account)]).toEqual([['Стоп-лосс', 'Стоп-лосс', 'Тейк-проф', undefined], [['buy', 1, 85]]]);
  });

  test('trades of other instruments displace old fills and finished orders, but no open stop loss and no total', () => {
    const account = createFundedAccount(1e6, { fee: 0.1 });
    placeMarketOrder(account, 'buy', 1, 100, { sl: 90, t: 0 });
    for (let i = 0; i < 310; i++) placeMarketOrder(account, i % 2 ? 'sell' : 'buy', 1, 100, { key: OTHER, t: i });
    expect([account.d.fills.length, account.d.orders.length, standing(account)]).toEqual([300, 200, [['sl', 1, 90]]]);
    expect([account.fees(), account.totals()]).toEqual([
      expect.closeTo(30),
      { trades: 311, fees: expect.closeTo(31.1) },
    ]);
    placeMarketOrder(account, 'buy', 1, 100, { key: OTHER, t: 2 * DAY });
    expect(account.d.orders).toHaveLength(2);
    account.reset();
    expect(account.totals()).toEqual({ trades: 0, fees: 0 });
  });
});

describe('liquidation', () => {
  test.each([
    ['isolated', 1000, 'buy', 90.5],
    ['isolated', 1000, 'sell', expect.closeTo(109.5, 9)],
    ['cross', 500, 'buy', expect.closeTo(50.2513, 4)],
    ['cross', 500, 'sell', expect.closeTo(149.2537, 4)],
    ['cross', 1000, 'buy', null],
  ] as const)(
    'the price in %s mode with %d $ for a %s of 10 units at 100 with leverage 10',
    (mode, cash, side, price) => {
      const account = createFundedAccount(cash, { mode, lev: 10 });
      placeMarketOrder(account, side, 10, 100);
      expect(account.liqPrice(INSTRUMENT_KEY)).toEqual(price);
    },
  );

  test.each([
    ['reached', ['isolated'], [92, 95, 90], 90.5, -95],
    ['jumped over: the margin is lost', ['isolated'], [70], 70, -100],
    ['once in cross mode: more than the margin', ['isolated', 'cross', 'isolated'], [70], 70, -300],
    ['in cross mode: no more than there is', ['cross'], [10], 10, -500],
  ] as const)('%s', (_, [first, ...later], [now, hi, lo], price, pnl) => {
    const account = createFundedAccount(500, { mode: first, lev: 10 });
    placeMarketOrder(account, 'buy', 10, 100, { tp: 200 });
    for (const mode of later) account.setMargin(null, mode);
    expect(account.tick(INSTRUMENT_KEY, now, hi, lo)).toMatchObject([{ liq: true, price, pnl }]);
    expect([account.d.cash, standing(account)]).toEqual([500 + pnl, []]);
  });

  test('a liquidated position leaves no debt and does not use the margin of another position', () => {
    const account = createFundedAccount(10_000, { fee: 0.1, lev: 100 });
    placeMarketOrder(account, 'buy', 8.7, 100_000);
    placeMarketOrder(account, 'sell', 10, 3000, { key: OTHER });
    const [lost] = account.tick(INSTRUMENT_KEY, 98_000);
    expect(account.summary()).toMatchObject({ cash: expect.closeTo(300, 9), used: 300, free: expect.closeTo(0, 9) });
    const texts = [...account.tick(OTHER, 3100), ...(lost ? [lost] : [])].map(createFillMessage);
    expect(texts.map((text) => text.replace(/\s/g, ' '))).toEqual([
      expect.stringMatching(/^Ликвидация шорта: 10 .* по 3 100/),
      expect.stringMatching(/^Ликвидация лонга: 8,7 /),
    ]);
    expect(account.d.cash).toBe(0);
  });

  test('in cross mode the loss of another position counts, at its live price', () => {
    const account = new PaperAccount(
      { ...createPaperRecord(500), fee: 0, lev: 10, mode: 'cross' },
      undefined,
      'demo',
      () => 70,
    );
    for (const key of [INSTRUMENT_KEY, OTHER]) placeMarketOrder(account, 'buy', 10, 100, { key });
    expect([account.tick(INSTRUMENT_KEY, 81).length, account.tick(INSTRUMENT_KEY, 80).length]).toEqual([0, 1]);
  });
});

test.each([
  ['has lost, too', 95, 0],
  ['has won a part of it', 105, -200],
  ['has won it all', 117, -600],
])(
  'in cross mode a loss can use the balance and the open profit of other positions: another position %s',
  (_, price, cash) => {
    const account = new PaperAccount(
      { ...createPaperRecord(1000), fee: 0, lev: 10, mode: 'cross' },
      undefined,
      'demo',
      () => price,
    );
    for (const key of [INSTRUMENT_KEY, OTHER]) placeMarketOrder(account, 'buy', 40, 100, { key });
    account.close(INSTRUMENT_KEY, 60);
    expect(account.d.cash).toBe(cash);
    account.close(OTHER, price);
    expect(account.d.cash).toBe(Math.max(0, 1000 - 1600 + 40 * (price - 100)));
  },
);

test('a position whose open profit was withdrawn in cross mode is liquidated in isolated mode once that profit is gone', () => {
  const account = createFundedAccount(1000, { lev: 10, mode: 'cross' });
  placeMarketOrder(account, 'buy', 100, 100);
  expect(account.deposit(-1000, () => 110).ok).toBe(true);
  account.setMargin(null, 'isolated');
  expect(account.liqPrice(INSTRUMENT_KEY)).toBeCloseTo(100.5025, 4);
  expect([account.tick(INSTRUMENT_KEY, 100).length, account.position(INSTRUMENT_KEY), account.d.cash]).toEqual([
    1,
    null,
    0,
  ]);
});

test('after a change from cross to isolated mode, an open loss still reduces what can be withdrawn', () => {
  const account = createFundedAccount(1000, { lev: 10, mode: 'cross' });
  placeMarketOrder(account, 'buy', 10, 100);
  expect(account.deposit(-1, () => null).error).toBe('Нет текущей цены');
  account.setMargin(null, 'isolated');
  expect([account.free(() => 95), account.free(() => 50)]).toEqual([900, 500]);
  account.deposit(-500, () => 50);
  expect([account.tick(INSTRUMENT_KEY, 50)[0]?.pnl, account.d.cash]).toEqual([-500, 0]);
});

test.each<[MarginMode, Partial<OrderRequest>]>([
  ['isolated', {}],
  ['isolated', { type: 'limit', price: 92 }],
  ['cross', { type: 'limit', price: 92 }],
])('a position that has lost the whole balance cannot be reversed: %s %o', (mode, request) => {
  const account = createFundedAccount(1000, { lev: 100, mode: 'cross' });
  placeMarketOrder(account, 'buy', 100, 100);
  const turn = (mkt: number) => placeMarketOrder(account, 'sell', 500, mkt, request);
  if (request.type) turn(91);
  account.setMargin(null, mode);
  account.deposit(-account.free(() => 91), () => 91);
  if (!request.type) turn(91);
  account.tick(INSTRUMENT_KEY, 92);
  expect(account.position(INSTRUMENT_KEY)?.qty ?? 0).toBeGreaterThanOrEqual(0);
});

test('free funds can be withdrawn, profit first, and a reset restores the rest of the deposit', () => {
  const account = new PaperAccount({ ...createPaperRecord(0), fee: 0 });
  expect([placeMarketOrder(account, 'buy', 1, 100).fund, account.deposit(-1).ok, account.fund(NaN).ok]).toEqual([
    true,
    false,
    false,
  ]);
  account.deposit(100);
  placeMarketOrder(account, 'buy', 1, 100);
  placeMarketOrder(account, 'sell', 0.5, 300);
  expect(account.deposit(-150.01).error).toContain('150,00');
  expect(account.deposit(-150).ok).toBe(true);
  expect(account.summary()).toMatchObject({ start: 50, cash: 50, pnl: 100, pnlPct: 2 });
  account.reset();
  expect(account.d).toMatchObject({ start: 50, cash: 50, funded: true });
  expect(account.summary()).toMatchObject({ start: 50, pnl: 0 });
});

test('listeners that change the account themselves are called at most four levels deep', () => {
  let told = 0;
  const stop = listenForPaperAccountChanges((account) => {
    told++;
    account.setMargin();
  });
  createFundedAccount(1).setMargin();
  stop();
  expect(told).toBe(4);
});
