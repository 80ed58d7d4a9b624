import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { engine } from '../engine';
import { createClosedDay, createCoin, createDiary, USDT } from '../fixture';
import { getMomentAtTimeOfDay } from '../document/moments';
import type { Diary, NewOperation, Operation, OperationType } from '../types';

const FUND = 'Валютный фонд';

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2024-03-07T12:00:00') });
});
afterEach(() => {
  vi.useRealTimers();
});

let made = 0;

/** Creates an operation on a day of March 2024. */
function march(day: number, time: string, type: OperationType, fields: Partial<NewOperation>): Operation {
  const d = `2024-03-0${day}`;
  return { id: `m${++made}`, d, time, t: getMomentAtTimeOfDay(d, time) + 59_999, type, ...fields };
}

/** Six days with every type of operation. The comments tell what is held after the operations below them. */
const WEEK: Operation[] = [
  march(1, '10:00', 'deposit', { asset: 'USDT', qty: 10_000, price: 1 }),
  // In the same minute, after the deposit: 0.1 BTC, 10 000 − 5000 − 10 = 4990 USDT.
  march(1, '10:00', 'buy', { asset: 'BTC', qty: 0.1, price: 50_000, fee: 10, fund: 'USDT' }),
  // 0.08 BTC, 0.5 ETH, 4990 USDT.
  march(2, '09:00', 'transfer', { asset: 'BTC', qty: 0.02, toAsset: 'ETH', toQty: 0.5 }),
  // 0.07 BTC, 0.51 ETH, 4990 USDT.
  march(3, '09:00', 'income', { asset: 'ETH', qty: 0.01, cat: 'BTC' }),
  march(3, '23:59', 'loss', { asset: 'BTC', qty: 0.01 }),
  // The bot's category gets 1000 from the cash fund and earns 100: 5090 USDT.
  march(4, '08:00', 'realloc', { fromCat: FUND, toCat: 'Торговый бот', value: 1000 }),
  march(4, '20:00', 'valuation', { cat: 'Торговый бот', value: 1100, income: true }),
  // 1000 taken out, 0.01 BTC brought in at 50 000: 0.08 BTC, 0.51 ETH, 4090 USDT.
  march(5, '08:00', 'withdraw', { asset: 'USDT', qty: 1000, price: 1 }),
  march(5, '08:00', 'adjust', { asset: 'BTC', value: 0.08, price: 50_000, asFlow: true }),
  // 0.04 BTC become 2080 − 5 USDT, the bot's 1100 become 0.55 ETH: 0.04 BTC, 1.06 ETH, 5065 USDT.
  march(6, '12:00', 'sell', { asset: 'BTC', qty: 0.04, price: 52_000, fee: 5, fund: 'USDT' }),
  march(6, '13:00', 'compose', { cat: 'Торговый бот', parts: { ETH: 0.55 }, keepValue: true, prices: { ETH: 2000 } }),
  march(6, '14:00', 'note', { note: 'a quiet day' }),
];

function week(): Diary {
  return createDiary({
    assets: [{ ...USDT }, createCoin('BTC'), createCoin('ETH', { cat: 'BTC' })],
    categories: [
      { name: FUND, plan: 0, color: '#000000', fund: true },
      { name: 'BTC', plan: 0, color: '#000000' },
      { name: 'Торговый бот', plan: 0, color: '#000000', manual: true },
    ],
    ops: WEEK.map((one) => ({ ...one })),
    days: [
      createClosedDay('2024-03-01', { BTC: 50_000, ETH: 2000 }),
      createClosedDay('2024-03-02', { BTC: 51_000, ETH: 2100 }),
      createClosedDay('2024-03-03', { BTC: 50_000, ETH: 2000 }),
      createClosedDay('2024-03-04', { BTC: 50_000, ETH: 2000 }),
      createClosedDay('2024-03-05', { BTC: 50_000, ETH: 2000 }),
      createClosedDay('2024-03-06', { BTC: 52_000, ETH: 2000 }),
    ],
  });
}

const cents = (value: number | null) => Math.round((value ?? 0) * 100) / 100 + 0;

/** Returns the value, flow and income of each day in dollars, rounded to cents. */
function figures(): number[][] {
  return engine.views().map(({ usd, flow, pnl }) => [usd, flow, pnl].map(cents));
}

const AS_IT_WAS = [
  [9990, 10_000, 0],
  [4080 + 1050 + 4990, 0, 130],
  [3500 + 1020 + 4990, 0, -610],
  [3500 + 1020 + 5090, 0, 100],
  [4000 + 1020 + 4090, -500, 0],
  [2080 + 2120 + 5065, 0, 155],
];

describe('a week with every type of operation', () => {
  beforeEach(() => {
    engine.set(week());
  });

  it('gives each day its value, flow and income', () => {
    expect(figures()).toEqual(AS_IT_WAS);
    expect(engine.views().map((view) => view.ret)).toEqual(
      [0, 130 / 9990, -610 / 10_120, 100 / 9510, 0, 155 / 9110].map((ret) => expect.closeTo(ret, 12)),
    );
    expect(engine.view('2024-03-06')?.cats).toEqual({
      // 4990 − 1000 moved to the bot's category − 1000 withdrawn.
      [FUND]: expect.closeTo(2990),
      BTC: expect.closeTo(2080 + 1020 + 2075),
      'Торговый бот': expect.closeTo(1100),
    });
    expect(engine.stats()).toMatchObject({
      days: 6,
      pnl: expect.closeTo(-225),
      flows: expect.closeTo(9500),
      pos: 3,
      neg: 1,
    });
  });

  it('computes today’s figures from live prices', () => {
    const today = engine.liveView({ BTC: { p: 53_000 }, ETH: { p: 1900 } });
    // 0.04 BTC gained 1000 dollars per unit, and 1.06 ETH lost 100 per unit.
    expect(today).toMatchObject({
      usd: expect.closeTo(9265 + 40 - 106),
      pnl: expect.closeTo(-66),
      flow: 0,
      prevUsd: expect.closeTo(9265),
    });
    expect(today.ret).toBeCloseTo(-66 / 9265, 12);
  });

  it('counts a deposit that is entered late on all days since its date, also after the deposit is moved or deleted', () => {
    const before = engine.views().map((view) => ({ ...view }));
    const forgotten = engine.addOp({ d: '2024-03-02', type: 'deposit', asset: 'USDT', qty: 100, price: 1 });
    expect(figures()).toEqual(
      AS_IT_WAS.map(([usd = 0, flow = 0, pnl = 0], i) => [i ? usd + 100 : usd, i === 1 ? 100 : flow, pnl]),
    );

    engine.updateOp({ ...forgotten, d: '2024-03-05' });
    expect(figures()).toEqual(
      AS_IT_WAS.map(([usd = 0, flow = 0, pnl = 0], i) => [i > 3 ? usd + 100 : usd, i === 4 ? flow + 100 : flow, pnl]),
    );

    engine.removeOp(forgotten.id);
    expect(engine.views().map((view) => ({ ...view }))).toEqual(before);
  });

  it('counts the flows of unclosed days on the next closed day', () => {
    const doc = week();
    doc.days = doc.days.filter(({ d }) => d !== '2024-03-05');
    engine.set(doc);
    expect(figures().slice(-2)).toEqual([
      [9610, 0, 100],
      [9265, -500, 155],
    ]);
    doc.days.pop();
    engine.rebuild();
    const live = engine.liveView({ BTC: { p: 52_000 }, ETH: { p: 2000 } });
    expect([live.usd, live.flow, live.pnl].map(cents)).toEqual([9265, -500, 155]);
  });

  it('knows the holdings before an operation and during a day', () => {
    const sale = engine.get()?.ops.find(({ type }) => type === 'sell');
    expect(sale && engine.stateBefore(sale).q['BTC']).toBeCloseTo(0.08);
    expect(sale && engine.opEffects(sale)).toEqual({
      flow: 0,
      list: [
        { cat: 'BTC', id: 'BTC', dq: -0.04 },
        { cat: 'BTC', id: 'USDT', dq: 2075 },
      ],
    });
    expect(
      engine
        .intraday('2024-03-01')
        ?.map(({ t, q }) => [engine.hhmm(t), q['USDT'] ?? 0, q['BTC'] ?? 0])
        .slice(1),
    ).toEqual([
      ['10:00', 10_000, 0],
      ['10:00', 4990, 0.1],
    ]);
    expect(engine.qtyForDay('2024-03-03')).toMatchObject({
      BTC: expect.closeTo(0.07),
      ETH: expect.closeTo(0.51),
      USDT: 4990,
    });
  });
});
