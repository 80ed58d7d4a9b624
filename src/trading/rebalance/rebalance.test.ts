import { afterEach, describe, expect, it, vi } from 'vitest';
import { server } from '../../account/server';
import { engine } from '../../diary/engine';
import { createClosedDay, createCoin, createDiary, createOperation } from '../../diary/fixture';
import { addDays, getStartOfDay, getToday } from '../../foundation/time/days';
import { DAY, HOUR, MINUTE } from '../../foundation/time/durations';
import { EARLIEST_CANDLE_TIME } from '../../market/bars/timeframes';
import { getSimulationPeriod } from './simulation-period';
import { loadClosingPrices } from './closing-prices';
import { runRebalancingSimulation, COMPARED_THRESHOLDS } from './run-simulation';
import { getRebalanceSettings, createTargetsFromPortfolio, createWeightedAsset } from './rebalance-settings';
import { simulateRebalancing } from './simulate';
import { calculatePerformance } from './performance';
import type { RebalanceCategory, ValueHistory, RebalanceStrategy } from './types';

// The day doesn't change between two steps of a test.
vi.useFakeTimers({ toFake: ['Date'] });

/** The first day of the simulations, a Friday. A new month begins two days later and a new week three days later. */
const FIRST = '2026-01-30';
const cat = (name: string, target: number, ticker = name): RebalanceCategory => ({
  name,
  target,
  assets: [createWeightedAsset(ticker, 100)],
});
const daily = (values: number[]): ValueHistory => values.map((value, i) => [getStartOfDay(addDays(FIRST, i)), value]);

function played(changes: Partial<RebalanceStrategy>, closes: Record<string, number[]>) {
  const strategy: RebalanceStrategy = {
    cats: [cat('A', 0.5)],
    threshold: 5,
    mode: 'pp',
    freq: 'D',
    fee: 0,
    capital: 1000,
    ...changes,
  };
  const px = Object.fromEntries(Object.entries(closes).map(([ticker, values]) => [`${ticker}USDT`, daily(values)]));
  const sim = simulateRebalancing(
    strategy,
    px,
    (closes['A'] ?? []).map((_, i) => addDays(FIRST, i)),
  );
  return {
    ...sim,
    later: sim.trades
      .filter(({ start }) => !start)
      .map(({ d, side, cat, usd }) => `${d.slice(5)} ${side} ${cat} ${Math.round(usd)}`),
  };
}

afterEach(() => void vi.restoreAllMocks());

describe('a simulation', () => {
  it('sells what has risen, buys what has fallen, and subtracts its fees', () => {
    expect(played({}, { A: [10, 11, 20, 10] })).toMatchObject({
      later: ['02-01 sell A 250', '02-02 buy A 188'],
      final: 1125,
      holdFinal: 1000,
    });
    const { fees, final, equity, hold } = played({ fee: 1 }, { A: [10, 20] });
    expect([fees, final, equity[0]?.[1], hold[0]?.[1]]).toEqual(
      [7.45, 1487.55, 995, 995].map((value) => expect.closeTo(value)),
    );
  });

  it.each([
    [{ freq: 'M' }, ['02-01 sell A 250']],
    [{ freq: 'W' }, ['02-02 sell A 250']],
    [{ threshold: 20 }, []],
    [{ threshold: 20, mode: 'rel' }, ['01-31 sell A 250']],
  ] as const)('rebalances at the times and thresholds of %j', (changes, later) => {
    expect(played(changes, { A: [10, 20, 20, 20] }).later).toEqual(later);
  });

  it('buys the category that is furthest below its target, and keeps the target of the cash fund', () => {
    const strategy = { cats: [cat('A', 0.3), cat('B', 0.3)], fund: { name: 'F', target: 0.6 }, threshold: 1 };
    expect(played(strategy, { A: [10, 5], B: [10, 1] })).toMatchObject({
      later: ['01-31 buy B 52'],
      alloc: { F: expect.closeTo(0.6) },
    });
  });

  it('makes no profit from a coin that is in two categories', () => {
    expect(played({ cats: [cat('X', 0.4, 'A'), cat('Y', 0.4, 'A')] }, { A: [10, 10] })).toMatchObject({
      final: 1000,
      holdFinal: 1000,
      later: [],
    });
  });
});

it('the statistics of a series are annualised by the time between its values', () => {
  const spread = Math.sqrt(2 * 0.75 ** 2);
  expect(
    calculatePerformance([
      [0, 100],
      [DAY, 200],
      [2 * DAY, 100],
    ]),
  ).toMatchObject({
    ret: 0,
    cagr: null,
    maxDd: -0.5,
    vol: expect.closeTo(spread * Math.sqrt(365)),
    sharpe: expect.closeTo((0.25 / spread) * Math.sqrt(365)),
  });
  expect(
    calculatePerformance([
      [0, 100],
      [730 * DAY, 121],
    ])?.cagr,
  ).toBeCloseTo(0.1);
  expect(calculatePerformance([[0, 100]])).toBeNull();
});

it('the period is limited to the time for which the server has prices', () => {
  const now = getStartOfDay('2026-06-01') + HOUR;
  expect(getSimulationPeriod({ tf: '1D', from: '0001-01-01', to: '2030-01-01' }, now)).toEqual({
    from: EARLIEST_CANDLE_TIME,
    to: now,
    cut: false,
  });
  expect(getSimulationPeriod({ tf: '5m', from: '2026-01-01', to: '' }, now)).toEqual({
    from: now - 7 * DAY + MINUTE,
    to: now,
    cut: true,
  });
  const to = getStartOfDay('2026-05-02') - 1;
  expect(getSimulationPeriod({ tf: '1h', from: '2026-05-20', to: '2026-05-01' }, now)).toEqual({
    from: to - 50 * HOUR,
    to,
    cut: false,
  });
});

describe('the settings', () => {
  it('are created from the held coins, or are an example if there are none', () => {
    engine.set(createDiary());
    expect(createTargetsFromPortfolio()).toMatchObject({
      cats: [{ target: 0.5 }, { target: 0.2 }, { target: 0.15 }],
      fund: { target: 0.15 },
    });
    const doc = createDiary({ days: [createClosedDay(FIRST, { BTC: 300, ETH: 100, SAP: 5 })] });
    Object.assign(doc.assets.at(-1) ?? {}, { source: 'aggregate' });
    doc.assets.push(createCoin('SAP', { source: 'tv', tv: 'XETR:SAP' }));
    doc.ops = ['BTC', 'ETH', 'SAP'].map((asset) =>
      createOperation(FIRST, 'deposit', { asset, qty: 1, price: 1, cat: 'BTC' }),
    );
    Object.assign(doc.categories.find(({ name }) => name === 'BTC') ?? {}, { plan: 0.7 });
    engine.set(doc);
    expect(createTargetsFromPortfolio().cats).toEqual([
      { name: 'BTC', target: 0.7, assets: [createWeightedAsset('BTC', 75), createWeightedAsset('ETH', 25)] },
    ]);
  });

  it('are repaired entry by entry', () => {
    const { settings } = engine.set(createDiary());
    const cats = [
      null,
      { name: 'A', target: '0.6', assets: [7, { sym: 'AUSDT', w: '5' }, { sym: 'BUSDT', w: 'x' }] },
      { target: 1 },
    ];
    settings.bot = { cats, fund: 3, capital: '500', fee: {}, tf: 'toString', freq: 'bar', years: 1, to: 5 };
    expect(getRebalanceSettings()).toBe(settings.bot);
    expect(getRebalanceSettings()).toMatchObject({
      cats: [{ target: 0.6, assets: [createWeightedAsset('A', 5)] }],
      fund: { target: 0.4 },
      capital: 500,
      fee: 0.1,
    });
    expect(getRebalanceSettings()).toMatchObject({ tf: '1D', freq: 'D', from: addDays(getToday(), -365), to: '' });
    settings.bot = { cats: 'none' };
    expect(getRebalanceSettings().cats).toHaveLength(3);
  });
});

const load = (days: number) => loadClosingPrices(['AUSDT'], HOUR / 2, days * DAY, '1h');

/** Simulates a server that has candles of each pair from the given time on. Requests for other pairs fail. */
function serve(listed: Record<string, number>) {
  return vi.spyOn(server, 'candles').mockImplementation(async (sym, tf, from = 0, to = 0) => {
    const [since, ms] = [listed[sym], tf === '1D' ? DAY : HOUR];
    if (since === undefined) throw new Error('bad symbol');
    const first = Math.floor(Math.max(from, since) / ms);
    return Array.from({ length: Math.floor(to / ms) - first + 1 }, (_, i) => [
      (first + i) * ms,
      0,
      0,
      0,
      10 + ((first + i) % 7),
      null,
    ]);
  });
}

function strategy() {
  engine.set(createDiary());
  return Object.assign(getRebalanceSettings(), {
    cats: [cat('A', 0.5), cat('B', 0.3)],
    from: addDays(getToday(), -200),
  });
}

describe('running a simulation', () => {
  it('starts when the youngest coin has prices, and ignores later changes of the settings', async () => {
    serve({ AUSDT: 0, BUSDT: Date.now() - 100 * DAY });
    const settings = strategy();
    const running = runRebalancingSimulation(settings, COMPARED_THRESHOLDS.pp);
    settings.capital = 50;
    settings.cats.length = 0;
    const pageAnswers = vi.fn<() => void>();
    setTimeout(pageAnswers);
    const { result, thresholdComparison: sweep } = await running;
    expect(pageAnswers).toHaveBeenCalled();
    expect(result).toMatchObject({
      sim: { capital: 10_000, equity: { length: 101 } },
      btc: null,
      note: expect.stringMatching(/^Период начинается/),
    });
    const rows = sweep?.rows ?? [];
    expect(rows.filter(({ best }) => best)).toMatchObject([{ ret: Math.max(...rows.map(({ ret }) => ret)) }]);
    expect(result).toMatchObject({ s: { ret: rows.find(({ thr }) => thr === 5)?.ret } });
  });

  it.each([
    [{ AUSDT: 0, BTCUSDT: 0 }, /^Нет истории цен: BUSDT\./],
    [{ AUSDT: 0, BUSDT: Date.now() - 9 * DAY }, /меньше месяца/],
  ])('ends with an error if the server has prices only since %j', async (listed, message) => {
    serve(listed);
    expect(await runRebalancingSimulation(strategy())).toEqual({ result: { err: expect.stringMatching(message) } });
  });

  it('loads long periods in parts, and caches only a few of them', async () => {
    const asked = serve({ AUSDT: 0 });
    expect((await load(400)).px['AUSDT']).toHaveLength(9600);
    await load(400);
    expect(asked).toHaveBeenCalledTimes(2);
    for (const days of [1, 2, 3, 4, 400]) await load(days);
    expect(asked).toHaveBeenCalledTimes(8);
  });
});
