import { describe, expect, test } from 'vitest';
import { createTestBackup } from '../../account/merge/fixture';
import { mergeBackups } from '../../account/merge/merge';
import { ensureCategory } from '../../diary/document/categories';
import { getAverageUnitCost } from '../../diary/figures/cost-basis';
import { computeDiaryOn, createClosedDay, createOperation } from '../../diary/fixture';
import { convertAccountCorrectionsToUnitChanges } from '../../diary/ledger/convert-account-corrections';
import { listInflowsAndOutflows, getInflowCorrections } from '../../diary/ledger/flows';
import { migrateDiary } from '../../diary/opening/migrate';
import type { Operation } from '../../diary/types';
import { deepCopy } from '../../foundation/helpers';
import { DAY, HOUR, MINUTE } from '../../foundation/time/durations';
import {
  getNoonOfDay,
  computeLedger,
  createLinkedDiary,
  type LinkedDiary,
  createMove,
  createSnapshot,
  createTrade,
  createFullSnapshot,
} from '../fixture';
import { hasMixedHistoryReadings } from '../connection/account-connection';
import type { LinkedAccountSnapshot, Trade } from '../connection/types';
import { applyAccountSnapshot } from './apply-snapshot';
import { calculateUnitChangesOfCorrections } from './discrepancies';
import { applyCoinCategoriesToOperations } from './operation-categories';

const FUND = 'Валютный фонд';

function after(ex: string | LinkedDiary, ...snapshots: LinkedAccountSnapshot[]): LinkedDiary {
  const doc = typeof ex === 'string' ? createLinkedDiary(ex) : ex;
  for (const snapshot of snapshots) applyAccountSnapshot(doc, doc.api, snapshot);
  return doc;
}

/** Creates closing prices of BTC for a few days. The price is `first` until day 0 and then rises by a dollar a day. */
const rising = (first: number) =>
  new Map([['BTC', [-90, 0, 3, 5, 9].map((n) => ({ t: getNoonOfDay(n) - HOUR, c: first + Math.max(0, n) }))]]);
const tagged = (doc: LinkedDiary, tag: string): Operation[] => doc.ops.filter(({ api }) => api === tag);
const units = (doc: LinkedDiary) => ({ ...computeLedger(doc).finalState.q });

describe('the operation created from a trade', () => {
  const swap = { base: 'ETH', quote: 'BTC', qty: 2, px: 0.05 };
  test.each<[string, string, Partial<Trade>, Partial<Operation>]>([
    [
      'a fee in the coin',
      'okx',
      { fee: 0.01, feeCcy: 'BTC' },
      { type: 'buy', fee: 0.01, feeIn: 'asset', cat: 'OKX', payCat: FUND },
    ],
    ['a fee in the own token', 'okx', { fee: 0.1, feeCcy: 'OKB' }, { fee: 5, feeIn: 'quote' }],
    ['a fee in a token without a price', 'okx', { fee: 0.1, feeCcy: 'ODD' }, { fee: 0 }],
    ['dollars on OKX', 'okx', { quote: 'USD' }, { fund: 'USDT' }],
    ['another stablecoin on Binance', 'binance', { quote: 'FDUSD' }, { fund: 'FDUSD' }],
    [
      'a coin bought for a coin',
      'okx',
      { ...swap, fee: 0.001, feeCcy: 'ETH' },
      { type: 'transfer', asset: 'BTC', qty: 0.1, toAsset: 'ETH', toQty: 1.999 },
    ],
    [
      'a coin sold for a coin',
      'okx',
      { ...swap, side: 'sell', fee: 0.001, feeCcy: 'ETH' },
      { asset: 'ETH', qty: 2.001, toAsset: 'BTC', toQty: 0.1 },
    ],
    ['an odd source id', 'okx', { id: 'a b/я:1' }, { id: 'api-okx-trade-ab:1' }],
  ])('with %s', (_, ex, fields, expected) => {
    const doc = after(
      ex,
      createFullSnapshot(getNoonOfDay(5), { OKB: 1 }, { trades: [createTrade('1', getNoonOfDay(1), fields)] }),
    );
    expect(tagged(doc, 'trade')).toMatchObject([expected]);
  });
});

describe('the whole history of an account', () => {
  test('starts with an opening balance of the units that its events don’t explain', () => {
    const sale = createTrade('1', getNoonOfDay(1), { side: 'sell' });
    const doc = after('okx', createFullSnapshot(getNoonOfDay(5), { BTC: 0.5, USDT: 80 }, { trades: [sale, sale] }));
    expect(doc.ops).toMatchObject([
      { id: 'api-okx-open-BTC', qty: 1.5, price: 80, t: getNoonOfDay(1) - MINUTE, run: getNoonOfDay(5) },
      { type: 'sell' },
    ]);
    expect(doc.api).toMatchObject({ since: getNoonOfDay(5), from: getNoonOfDay(1) - MINUTE, hist: 2 });
  });

  test('gets inferred deposits if the key can’t read transfers, except where a deposit is listed for the same millisecond', () => {
    const trades = [createTrade('1', getNoonOfDay(1)), createTrade('2', getNoonOfDay(2))];
    const doc = after(
      'binance',
      createFullSnapshot(
        getNoonOfDay(5),
        { BTC: 2 },
        { trades, moves: [createMove('d', getNoonOfDay(2), 'USDT', 80)], movesOk: false },
      ),
    );
    expect(tagged(doc, 'gap')).toMatchObject([{ asset: 'USDT', qty: 80, t: getNoonOfDay(1) - 1 }]);
    expect([doc.api.gaps, doc.ops.length, hasMixedHistoryReadings(doc)]).toEqual([1, 4, false]);
    doc.api.since = getNoonOfDay(6);
    expect(hasMixedHistoryReadings(doc)).toBe(true);
  });

  test.each(['okx', 'binance'])(
    'on %s, an unlisted withdrawal is dated just before the coin’s next deposit, or after the last reading that saw the coin',
    (ex) => {
      const moves = [
        createMove('d1', getNoonOfDay(1), 'USDT', 1000),
        createMove('d2', getNoonOfDay(10), 'USDT', 1000),
        createMove('d3', getNoonOfDay(1), 'BTC', 1),
      ];
      const closes = new Map([['BTC', [{ t: getNoonOfDay(5) - HOUR, c: 70 }]]]);
      const doc = createLinkedDiary(ex, {
        marks: [
          [getNoonOfDay(3), { BTC: 1 }],
          [getNoonOfDay(5), { BTC: 1 }],
          [getNoonOfDay(7), { BTC: 0.1 }],
        ],
      });
      after(doc, createFullSnapshot(getNoonOfDay(20), { USDT: 1000 }, { moves, closes }));
      expect(tagged(doc, 'gapout')).toMatchObject([
        { id: `api-${ex}-gapout-BTC-adep-d3`, qty: 1, t: getNoonOfDay(5) + 1000, price: 70 },
        { id: `api-${ex}-gapout-USDT-bdep-d2`, qty: 1000, t: getNoonOfDay(10) - 1 },
      ]);
      expect(tagged(doc, 'adjust')).toEqual([]);
    },
  );

  test('transfers and fees get their day’s closing price, or the first one of a younger market, and 0 if no price is known', () => {
    const closes = new Map([
      [
        'BTC',
        [
          { t: getNoonOfDay(1) - HOUR, c: 60 },
          { t: getNoonOfDay(9) - HOUR, c: 99 },
        ],
      ],
      ['OKB', []],
    ]);
    const moves = [
      ...[-50, 1, 6, 9].map((n) => createMove(`d${n}`, getNoonOfDay(n), 'BTC', 1)),
      createMove('w', getNoonOfDay(2), 'BTC', -1, 0.1),
      createMove('odd', getNoonOfDay(7), 'OKB', 1),
      createMove('unread', getNoonOfDay(8), 'ETH', 1),
    ];
    const doc = after(
      'okx',
      createFullSnapshot(getNoonOfDay(9) + HOUR, { BTC: 2.9, OKB: 1, ETH: 1 }, { moves, closes }),
    );
    expect(doc.ops.map(({ price }) => price)).toEqual([60, 60, 60, 60, 100, 50, 0, 100]);
  });

  test.each([
    ['derived from the account’s average price', 20, undefined, 10, 20],
    ['that of earlier trades', null, new Map([['BTC', 25]]), 25, 30],
    ['that same price if nothing else is known', null, new Map(), 0, 160 / 3],
  ])('an opening balance is a deposit at its day’s price; its cost is %s', (...known) => {
    const [, avg, costs, cost, average] = known;
    const closes = new Map([['BTC', [{ t: getNoonOfDay(10) - HOUR, c: 60 }]]]);
    const first = createFullSnapshot(
      getNoonOfDay(100),
      { BTC: 3 },
      { closes, costs, trades: [createTrade('1', getNoonOfDay(10), { px: 40 })] },
    );
    for (const holding of first.holdings) holding.avg = avg;
    const doc = after('okx', first);
    const opening = doc.ops.find(({ api, asset }) => api === 'open' && asset === 'BTC');
    expect(opening).toMatchObject({ qty: 2, price: 60 });
    expect(opening?.cost ?? 0).toBeCloseTo(cost, 9);
    const book = computeDiaryOn(doc, '2030-01-01');
    expect([book.ledger.steps[0]?.flow, getAverageUnitCost(book, 'BTC')]).toEqual([160, expect.closeTo(average, 9)]);
  });

  test('if no past prices can be loaded, the diary looks them up, and today’s are never stored for them', () => {
    const trades = [createTrade('1', getNoonOfDay(10), { base: 'ADA', quote: 'BTC', qty: 100, px: 0.01 })];
    const units = { ADA: 100, BTC: 1 };
    const doc = after('okx', createFullSnapshot(getNoonOfDay(50), units, { trades, closes: new Map() }));
    doc.days = [createClosedDay('2026-01-11', { BTC: 60, ADA: 0.6 })];
    const book = computeDiaryOn(doc, '2030-01-01');
    expect([book.ledger.steps[0]?.flow, getAverageUnitCost(book, 'ADA')]).toEqual([120, 0.6]);
    const closes = new Map([['BTC', [{ t: getNoonOfDay(10) - HOUR, c: 60 }]]]);
    after(doc, createFullSnapshot(getNoonOfDay(51), units, { trades, closes }));
    expect(tagged(doc, 'open')).toMatchObject([{ price: 60 }]);
  });

  test('a coin bought with another coin has cost what that coin was worth on the day', () => {
    const trades = [createTrade('1', getNoonOfDay(1), { base: 'ADA', quote: 'BTC', qty: 100, px: 0.01 })];
    for (const code of ['BTC', 'ADA']) {
      const told = new Map([[code, [{ t: getNoonOfDay(1) - HOUR, c: code === 'BTC' ? 60 : 0.6 }]]]);
      const doc = after('okx', createFullSnapshot(getNoonOfDay(50), { ADA: 100 }, { trades, closes: told }));
      expect(getAverageUnitCost(computeDiaryOn(doc, '2030-01-01'), 'ADA')).toBeCloseTo(0.6);
    }
  });

  test('read again, it keeps operations that the exchange no longer lists and moves that the user made', () => {
    const trades = [createTrade('old', getNoonOfDay(1)), createTrade('new', getNoonOfDay(50))];
    const doc = after(
      'okx',
      createFullSnapshot(getNoonOfDay(60), { BTC: 3 }, { trades }),
      createSnapshot(getNoonOfDay(61), { BTC: 3.5 }),
    );
    const byHand = createOperation('2026-03-10', 'realloc', { asset: 'BTC', qty: 1, fromCat: 'OKX', toCat: FUND });
    doc.ops.push(byHand);
    const before = doc.ops.map(({ id }) => id);

    after(
      doc,
      createFullSnapshot(
        getNoonOfDay(200),
        { BTC: 5 },
        { trades: [createTrade('latest', getNoonOfDay(150), { qty: 0.5, side: 'sell' })] },
      ),
    );
    const fresh = doc.ops.filter(({ id }) => !before.includes(id));
    expect(doc.ops.length - fresh.length).toBe(before.length);
    expect(fresh).toMatchObject([
      { id: 'api-okx-open-BTC-2', qty: 2 },
      { api: 'trade' },
      { api: 'gapout', asset: 'USDT', qty: 40 },
    ]);
    expect(doc.api.from).toBe(getNoonOfDay(1) - MINUTE);

    // This correction comes from another device's history, so the next reading removes it. The kept correction belongs
    // to this history and stays.
    doc.ops.push({
      ...createOperation('2026-03-20', 'adjust', { asset: 'BTC', value: 9, api: 'adjust' }),
      id: 'foreign',
    });
    after(doc, createSnapshot(getNoonOfDay(201), { BTC: 5 }));
    expect(tagged(doc, 'adjust').map(({ value }) => value)).toEqual([3.5]);
  });

  test('read again, it loses the loss and the gain that an earlier version recorded for money in transit', () => {
    const deposit = createMove('d', getNoonOfDay(1) - HOUR, 'USDT', 1000);
    const doc = after(
      'okx',
      createFullSnapshot(getNoonOfDay(0), { USDT: 500 }),
      createSnapshot(getNoonOfDay(1), { USDT: 501 }),
      createSnapshot(getNoonOfDay(2), { USDT: 1502 }),
    );
    doc.ops.push({
      ...createOperation('2026-01-02', 'deposit', { asset: 'USDT', qty: 1000, api: 'move' }),
      id: 'api-okx-dep-d',
      t: deposit.ts,
    });
    for (const correction of tagged(doc, 'adjust')) delete correction.qty;
    const results = () => [...calculateUnitChangesOfCorrections(doc).found.values()];
    expect(results()).toEqual([-999, 1001]);
    after(doc, createFullSnapshot(getNoonOfDay(60), { USDT: 1502 }, { moves: [deposit] }));
    expect([results(), units(doc)]).toEqual([[1, 1], { USDT: 1502 }]);
  });

  test.each(['okx', 'binance'])(
    'read again on %s, it gives the same operations, even if market prices have changed',
    (ex) => {
      const moves = [createMove('a', getNoonOfDay(3), 'BTC', 1), createMove('b', getNoonOfDay(5), 'BTC', -0.5, 0.1)];
      const doc = after(
        ex,
        createFullSnapshot(getNoonOfDay(4), { BTC: 3, USDT: 10 }, { moves: moves.slice(0, 1), closes: rising(60) }),
        createSnapshot(getNoonOfDay(5) + HOUR, { BTC: 2.4, USDT: 10 }, { moves }),
        createSnapshot(getNoonOfDay(6), { BTC: 2.5, USDT: 11 }),
      );
      const unsigned = () => doc.ops.map(({ run: _, ...op }) => op).toSorted((a, b) => a.id.localeCompare(b.id));
      const before = unsigned();
      after(doc, createFullSnapshot(getNoonOfDay(9), { BTC: 2.5, USDT: 11 }, { moves, closes: rising(70) }));
      expect(unsigned()).toEqual(before);
    },
  );

  test('read again on Binance, it keeps a transfer that the exchange no longer lists', () => {
    const [forgotten, given] = [
      createMove('u1', getNoonOfDay(20), 'USDT', 500),
      createMove('d1', getNoonOfDay(1), 'USDT', 100),
    ];
    const doc = after('binance', createFullSnapshot(getNoonOfDay(30), { USDT: 600 }, { moves: [given, forgotten] }));
    const before = structuredClone(doc.ops);
    after(doc, createFullSnapshot(getNoonOfDay(250), { USDT: 600 }, { from: getNoonOfDay(-100), moves: [given] }));
    expect(doc.ops).toEqual(before);
  });

  test('an opening balance that two devices have both found counts once after they merge', () => {
    const agreed = after('binance', createFullSnapshot(getNoonOfDay(0), { USDT: 400 }));
    const trades = [
      createTrade('1', getNoonOfDay(-9), { qty: 10, px: 100 }),
      createTrade('2', getNoonOfDay(-8), { qty: 10, px: 40, side: 'sell' }),
    ];
    const anew = (n: number): LinkedAccountSnapshot => createFullSnapshot(getNoonOfDay(n), { USDT: 400 }, { trades });
    const [one, other] = [after(deepCopy(agreed), anew(5)), after(deepCopy(agreed), anew(6))];
    const met = mergeBackups(createTestBackup(agreed), createTestBackup(one), createTestBackup(other))
      .db as LinkedDiary;
    for (const doc of [one, met, after(met, anew(7))])
      expect(tagged(doc, 'open').map(({ qty }) => qty)).toEqual([400, 600]);
  });

  test('the user’s change of an inflow stays when a deposit replaces the correction that it was made for', () => {
    const doc = after(
      'binance',
      createFullSnapshot(getNoonOfDay(0), { BTC: 1 }),
      createSnapshot(getNoonOfDay(1), { BTC: 3 }),
    );
    const [earned] = tagged(doc, 'adjust');
    getInflowCorrections(doc).items[`op:${earned?.id}`] = 50;
    const inflow = () =>
      listInflowsAndOutflows(computeDiaryOn(doc, '2030-01-01'), null, null).reduce((all, { flow }) => all + flow, 0);
    expect(inflow()).toBe(150);
    after(
      doc,
      createSnapshot(getNoonOfDay(2), { BTC: 3 }, { moves: [createMove('d', getNoonOfDay(1) - HOUR, 'BTC', 2)] }),
    );
    expect([inflow(), tagged(doc, 'adjust')]).toEqual([150, []]);
  });

  test('an opening balance in the middle of the diary gets its day’s closing price, not the average price', () => {
    const again = createFullSnapshot(
      getNoonOfDay(100),
      { BTC: 3 },
      { closes: new Map([['BTC', [{ t: getNoonOfDay(10) - HOUR, c: 60 }]]]) },
    );
    for (const holding of again.holdings) holding.avg = 20;
    const doc = after('okx', createFullSnapshot(getNoonOfDay(0), { BTC: 1 }), again);
    expect(doc.ops.at(-1)).toMatchObject({ api: 'open', t: getNoonOfDay(10), qty: 2, price: 60 });
  });

  test('an opening balance is never dated before a kept correction', () => {
    const doc = after(
      'okx',
      createFullSnapshot(getNoonOfDay(0), { BTC: 1 }),
      createSnapshot(getNoonOfDay(10), { BTC: 2 }),
    );
    const from = getNoonOfDay(10) + 1000;
    after(doc, createFullSnapshot(from + 90 * DAY, { BTC: 4 }, { moves: [createMove('d', from + 1000, 'BTC', 1)] }));
    expect([units(doc), tagged(doc, 'adjust').length]).toEqual([{ BTC: 4 }, 1]);
  });
});

describe('corrections', () => {
  test.each([
    ['BTC', 1 + 1e-10, 0],
    ['ETH', 1.0004, 0],
    ['ODD', 1.0004, 1],
    ['BTC', 0, 1],
  ])('%s changing from 1 to %d units gives %i corrections', (code, qty, count) => {
    const doc = after(
      'okx',
      createFullSnapshot(getNoonOfDay(0), { [code]: 1 }),
      createSnapshot(getNoonOfDay(1), qty ? { [code]: qty } : {}),
    );
    expect(tagged(doc, 'adjust')).toHaveLength(count);
  });

  test('a coin has one correction a day, and another one after a trade', () => {
    const doc = after(
      'okx',
      createFullSnapshot(getNoonOfDay(0), { BTC: 1, USDT: 500 }),
      createSnapshot(getNoonOfDay(1), { BTC: 2, USDT: 501 }),
    );
    const second = createSnapshot(getNoonOfDay(1) + HOUR, { BTC: 3, USDT: 501 });
    expect(applyAccountSnapshot(doc, doc.api, second)).toMatchObject({ added: 0, updated: 1 });
    // The trade has the same time as the snapshot, and the day's correction of USDT follows it.
    const at = getNoonOfDay(1) + 2 * HOUR;
    after(
      doc,
      createSnapshot(
        at,
        { BTC: 5, USDT: 422 },
        { trades: [createTrade('1', at), createTrade('early', getNoonOfDay(0))] },
      ),
    );
    expect(
      tagged(doc, 'adjust')
        .map(({ asset, value }) => [asset, value])
        .toSorted(),
    ).toEqual([
      ['BTC', 3],
      ['BTC', 5],
      ['USDT', 422],
    ]);
    expect(units(doc)).toEqual({ BTC: 5, USDT: 422 });
    expect(doc.api.marks?.map(([moment]) => moment)).toEqual([getNoonOfDay(0), at]);
  });

  test.each([
    ['within the hour', 'okx', 1],
    ['overnight', 'okx', 20],
    ['in a week without another one', 'okx', 7 * 24],
    ['overnight', 'binance', 20],
  ])('corrections made for a wrongly empty response disappear with the next full one: %s, %s', (_, ex, hours) => {
    const held = { BTC: 1.1, ETH: 0.3, USDT: 500 };
    const doc = after(ex, createFullSnapshot(getNoonOfDay(0), held));
    const { ops } = deepCopy(doc);
    after(doc, createSnapshot(getNoonOfDay(1), {}));
    expect(tagged(doc, 'adjust')).toHaveLength(3);
    after(doc, createSnapshot(getNoonOfDay(1) + hours * HOUR, held));
    expect(doc.ops).toEqual(ops);
  });

  test.each([
    ['all', 50, { USDT: 9000, BTC: 0 }],
    ['a part', 30, { USDT: 7400, BTC: 20 }],
  ])(
    'a coin from an unlisted deposit, of which %s was sold before the next reading, gives no profit',
    (_, qty, held) => {
      const sale = createTrade('1', getNoonOfDay(2), { side: 'sell', qty, px: 80 });
      const doc = after(
        'binance',
        createFullSnapshot(getNoonOfDay(0), { USDT: 10_000 }),
        createSnapshot(getNoonOfDay(20), held, { trades: [sale] }),
      );
      const inflow = listInflowsAndOutflows(computeDiaryOn(doc, '2030-01-01'), null, null).reduce(
        (all, { flow }) => all + flow,
        0,
      );
      expect([inflow, units(doc)]).toEqual([held.USDT + held.BTC * 100, expect.objectContaining(held)]);
    },
  );

  test('a loss as large as a deposit, and the gain after it, aren’t taken for money in transit', () => {
    const moves = [createMove('d', getNoonOfDay(1) - HOUR, 'USDT', 1000)];
    const doc = after('okx', createFullSnapshot(getNoonOfDay(0), { USDT: 1000 }));
    for (const [n, USDT] of [2000, 1000, 2000].entries())
      after(doc, createSnapshot(getNoonOfDay(n + 1), { USDT }, { moves }));
    expect([...calculateUnitChangesOfCorrections(doc).found.values()]).toEqual([-1000, 1000]);
  });

  test.each([
    [
      'not back yet',
      599,
      [
        ['withdraw', 400],
        ['loss', 1],
      ],
    ],
    ['back', 1000, []],
    ['back, and most of it lost', 700, [['adjust', -300]]],
  ])('a refused withdrawal is removed once its money is back on the account: %s', (_, USDT, found) => {
    const moves = [createMove('w', getNoonOfDay(1), 'USDT', -400, 1)];
    const doc = after(
      'okx',
      createFullSnapshot(getNoonOfDay(0), { USDT: 1000 }),
      createSnapshot(getNoonOfDay(1) + HOUR, { USDT: 599 }, { moves }),
    );
    after(doc, createSnapshot(getNoonOfDay(3), { USDT }, { refused: moves }));
    expect([units(doc), doc.ops.slice(1).map(({ type, qty }) => [type, qty])]).toEqual([{ USDT }, found]);
  });

  test('a refused withdrawal is also removed after two devices have read the whole history', () => {
    const moves = [createMove('w', getNoonOfDay(1), 'USDT', -400, 1)];
    const doc = after(
      'binance',
      createFullSnapshot(getNoonOfDay(0), { USDT: 1000 }),
      createSnapshot(getNoonOfDay(1) + HOUR, { USDT: 599 }, { moves }),
    );
    for (const one of tagged(doc, 'open')) one.run = getNoonOfDay(0) - 1;
    after(doc, createFullSnapshot(getNoonOfDay(3), { USDT: 1000 }, { refused: moves }));
    expect(doc.ops.map(({ api, qty }) => [api, qty])).toEqual([['open', 1000]]);
  });

  test('a loss before the history was read again doesn’t hide a deposit that was in transit then', () => {
    const doc = after(
      'okx',
      createFullSnapshot(getNoonOfDay(0), { USDT: 1000 }),
      createSnapshot(getNoonOfDay(2), { USDT: 100 }),
      createFullSnapshot(getNoonOfDay(3), { USDT: 100 }),
    );
    after(
      doc,
      createSnapshot(getNoonOfDay(4), { USDT: 600 }, { moves: [createMove('d', getNoonOfDay(3) - HOUR, 'USDT', 500)] }),
    );
    expect([tagged(doc, 'open')[0]?.qty, ...calculateUnitChangesOfCorrections(doc).found.values()]).toEqual([
      1000, -900,
    ]);
  });

  test('a transfer without a price gets its day’s closing price once that is known', () => {
    const moves = [createMove('w', getNoonOfDay(1), 'BTC', -1)];
    const doc = after(
      'okx',
      createFullSnapshot(getNoonOfDay(0), { BTC: 1 }),
      createSnapshot(getNoonOfDay(3), {}, { moves, closes: new Map() }),
    );
    doc.days.push({ d: '2026-01-01', src: 'auto', assets: { BTC: { p: 61 } } });
    // The first closing price is too far from the diary's, so it belongs to another coin of the same name.
    const prices = [200, 60, 70].map((close) => {
      after(
        doc,
        createSnapshot(
          getNoonOfDay(4),
          {},
          { moves, closes: new Map([['BTC', [{ t: getNoonOfDay(1) - HOUR, c: close }]]]) },
        ),
      );
      return tagged(doc, 'move')[0]?.price;
    });
    expect(prices).toEqual([0, 60, 60]);
  });

  test.each([
    ['in a regular reading', createSnapshot],
    ['in a reading of the whole history', createFullSnapshot],
  ])('%s, a transfer doesn’t get the current price if the market no longer has candles of its day', (_, read) => {
    const moves = [createMove('w', getNoonOfDay(1), 'BTC', -1)];
    const doc = after(
      'okx',
      createFullSnapshot(getNoonOfDay(0), { BTC: 1 }),
      createSnapshot(getNoonOfDay(3), {}, { moves, closes: new Map() }),
    );
    const closes = new Map([['BTC', []]]);
    after(doc, read(getNoonOfDay(4), {}, { moves, closes }), read(getNoonOfDay(5), {}, { moves, closes }));
    expect(tagged(doc, 'move').map(({ price }) => price)).toEqual([0]);
  });

  test('a deposit that is credited late isn’t counted twice', () => {
    const late = createSnapshot(
      getNoonOfDay(2),
      { BTC: 2 },
      { moves: [createMove('d', getNoonOfDay(1) - HOUR, 'BTC', 1)] },
    );
    const doc = after(
      'binance',
      createFullSnapshot(getNoonOfDay(0), { BTC: 1 }),
      createSnapshot(getNoonOfDay(1), { BTC: 2 }),
      late,
      late,
    );
    expect([units(doc), doc.ops.map(({ api }) => api)]).toEqual([{ BTC: 2 }, ['open', 'move']]);
  });
});

test.each([
  ['came afterwards', [1, 2]],
  ['was seen before it was listed', [1, 2, 2]],
  ['was on the account already', [2, 2]],
])('a deposit made before the whole history was read that %s counts once as money brought in', (_, balances) => {
  const doc = createLinkedDiary('okx');
  for (const [i, BTC] of balances.entries()) {
    const at = getNoonOfDay(5) + i * HOUR;
    const moves = i === balances.length - 1 ? [createMove('d', getNoonOfDay(5) - HOUR, 'BTC', 1)] : [];
    after(doc, i ? createSnapshot(at, { BTC }, { moves }) : createFullSnapshot(at, { BTC }));
  }
  const { finalState: final, steps } = computeLedger(doc);
  expect([final.q['BTC'], steps.reduce((all, { flow }) => all + flow, 0)]).toEqual([2, 200]);
  // The operations equal those of a device that reads the whole history only now, so that merging counts none twice.
  expect([...tagged(doc, 'open'), ...tagged(doc, 'move')].map(({ qty }) => qty)).toEqual([1, 1]);
});

test.each<[string, Partial<LinkedAccountSnapshot>, Record<string, number>, Record<string, number>, string[]]>([
  [
    'a deposit of which a part was gone at once',
    { moves: [createMove('d', getNoonOfDay(5) - HOUR, 'USDT', 1000)] },
    { USDT: 500 },
    { USDT: 1499 },
    ['deposit', 'adjust'],
  ],
  [
    'a withdrawal that still waited',
    { moves: [createMove('w', getNoonOfDay(5) - HOUR, 'USDT', -400, 1)] },
    { USDT: 500 },
    { USDT: 99 },
    ['withdraw', 'loss'],
  ],
  [
    'orders placed when the clock had been ahead, beside a trade that was in the balances',
    {
      trades: [
        createTrade('old', getNoonOfDay(5) - HOUR, { qty: 3 }),
        createTrade('1', getNoonOfDay(5) - 3, { qty: 2 }),
        createTrade('2', getNoonOfDay(5) - 2, { side: 'sell' }),
      ],
    },
    { USDT: 500, BTC: 3 },
    { USDT: 420, BTC: 4 },
    ['buy', 'sell'],
  ],
])(
  '%s, dated just before the whole history was read, is recorded as such when it is listed later',
  (_, listed, before, now, types) => {
    const doc = after('okx', createFullSnapshot(getNoonOfDay(5), before));
    const had = doc.ops.length;
    after(
      doc,
      createSnapshot(getNoonOfDay(5) + HOUR, now, listed),
      createSnapshot(getNoonOfDay(5) + 2 * HOUR, now, listed),
    );
    expect([units(doc), doc.ops.slice(had).map(({ type }) => type)]).toEqual([now, types]);
  },
);

test.each([
  ['okx', ['income', 'loss']],
  ['binance', ['deposit', 'withdraw']],
])(
  '%s: after the portfolio is disconnected, its corrections don’t cancel operations that are entered before them',
  (ex, types) => {
    const doc = after(ex, createFullSnapshot(getNoonOfDay(0), { BTC: 3, USDT: 500 }));
    doc.ops.push(createOperation('2026-01-02', 'realloc', { asset: 'USDT', qty: 400, fromCat: FUND, toCat: 'Gift' }));
    after(doc, createSnapshot(getNoonOfDay(3), { BTC: 4, USDT: 200 }));
    const elsewhere = deepCopy(doc);
    const days = () => [computeLedger(doc).steps.map(({ d, flow }) => [d, flow]), computeLedger(doc).finalState.alloc];
    const before = [days(), units(doc)];
    doc.ops = convertAccountCorrectionsToUnitChanges(doc);
    expect([days(), units(doc), doc.ops.slice(-2).map(({ type }) => type)]).toEqual([...before, types]);
    doc.ops.push(createOperation('2026-01-02', 'deposit', { asset: 'BTC', qty: 1, price: 50 }));
    expect(units(doc)).toEqual({ BTC: 5, USDT: 200 });

    // Another device hasn't received this change yet and continues to read the account.
    doc.ops.push(...after(elsewhere, createSnapshot(getNoonOfDay(4), { BTC: 6, USDT: 200 })).ops.slice(-1));
    const { api: _, ...ordinary } = doc;
    migrateDiary(ordinary);
    expect({ ...computeLedger(ordinary).finalState.q }).toEqual({ BTC: 7, USDT: 200 });
  },
);

test('a coin’s history moves to its new category, except parts moved by hand, and stablecoins stay', () => {
  const trades = [
    createTrade('1', getNoonOfDay(1), { quote: 'FDUSD', qty: 3 }),
    createTrade('2', getNoonOfDay(2), { base: 'ETH', quote: 'BTC', qty: 10, px: 0.1 }),
  ];
  const doc = after('binance', createFullSnapshot(getNoonOfDay(5), { BTC: 2, ETH: 10, FDUSD: 7 }, { trades }));
  for (const name of ['Cold', 'Gift']) ensureCategory(doc, name);
  doc.ops.push(
    createOperation('2026-01-10', 'realloc', { asset: 'BTC', qty: 1.5, fromCat: 'Binance', toCat: 'Cold' }),
    createOperation('2026-01-11', 'realloc', { asset: 'BTC', qty: 0.5, fromCat: 'Cold', toCat: 'Gift' }),
  );
  for (const asset of doc.assets) if (asset.id === 'BTC') asset.cat = 'Long';
  applyCoinCategoriesToOperations(doc);
  const where = Object.entries(computeLedger(doc).finalState.alloc).map(([cat, { a }]) => [cat, { ...a }]);
  expect(Object.fromEntries(where)).toEqual({
    [FUND]: { FDUSD: 7 },
    Binance: { ETH: 10 },
    Long: { BTC: 0.5 },
    Cold: { BTC: 1 },
    Gift: { BTC: 0.5 },
  });
});
