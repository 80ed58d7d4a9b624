/*
 * Checks the trading engine from the single signal up to the search for the best strategy. The
 * signal and quantile tests use plain amounts, while the backtest cases use a few hand-made
 * candles whose profit can be worked out by hand. The optimisation is compared with a plain
 * backtest of each listed strategy on generated candles, because the search takes shortcuts that
 * must not change the result.
 */
import { describe, expect, it } from 'vitest';
import { createRandomCandles } from '../../../charts/indicators/fixture';
import type { Candle } from '../../../market/types';
import { runBacktest } from './backtest';
import { listStrategiesToTest, RISK_LEVELS } from './strategies';
import { findBestStrategy } from './optimize';
import { getLiquidationQuantile, getTradeSignal } from './signal';
import type { LiquidationBotSettings, CandleLiquidations } from './types';

// With equal amounts, longs win the tie, so the first row buys. In the fifth row the signal would
// be to buy, which `dir` forbids, and the bot doesn't sell instead. A threshold of 0 turns signals
// off, however large the amounts are.
it.each([
  [{ l: 50, s: 50 }, {}, 'buy'],
  [{ l: 50, s: 60 }, {}, 'sell'],
  [{ l: 50, s: 0 }, { logic: 'follow' }, 'sell'],
  [{ l: 49, s: 49 }, {}, null],
  [{ l: 100, s: 90 }, { dir: 'short' }, null],
  [{ l: 1e9, s: 0 }, { thr: 0 }, null],
] as const)('%j with the settings %j gives the signal %s', (liquidated, rule, side) => {
  expect(getTradeSignal(liquidated, { thr: 50, ...rule })).toBe(side);
});

it('a quantile uses the larger side of each candle that has liquidations', () => {
  // The amounts that count are 1, 2, 3 and 10 after sorting. The quantile 0.5 gives index 2, which
  // is 3. The quantile 1 would give index 4 and is limited to the last one, 3.
  const liq = [null, { l: 0, s: 0 }, { l: 10, s: 1 }, { l: 0, s: 2 }, { l: 3, s: 0 }, { l: 1, s: 1 }];
  expect([0.5, 0.95, 1].map((q) => getLiquidationQuantile(liq, q))).toEqual([3, 10, 10]);
  expect(getLiquidationQuantile([null], 0.5)).toBe(0);
});

describe('a backtest', () => {
  type Prices = readonly [o: number, h: number, l: number, c: number];
  const QUIET: Prices = [100, 100, 100, 100];
  // The margin is 20% of 1000, and with tenfold leverage that buys 20 units at 100. Each point of
  // price is therefore worth 20 dollars. For a long, the stop is at 98 and the target at 103.
  const SETTINGS = { dep: 1000, size: 20, lev: 10, sl: 2, tp: 3, fee: 0, thr: 1 };

  /**
   * Runs a backtest with a signal in the first candle, which the candles `later` follow. If `d` is -1, the bot opens a
   * short position and the prices are mirrored around 100.
   */
  function test(later: readonly Prices[], settings: Partial<LiquidationBotSettings>, d = 1) {
    const at = (price: number): number => 100 + d * (price - 100);
    // Mirroring reverses the order of prices, so a short's high is made from the low and its low
    // from the high.
    const pts = [QUIET, ...later].map(([o, h, l, c], t) => ({
      t,
      o: at(o),
      h: at(d > 0 ? h : l),
      l: at(d > 0 ? l : h),
      c: at(c),
      v: 0,
    }));
    // Only the first candle has liquidations, so there is one entry at most. For a short, `l` is
    // -1 and `s` is 1, which makes shorts the larger side and gives a sell.
    return runBacktest(pts, [{ l: d, s: -d }], { ...SETTINGS, ...settings });
  }

  it.each<[string, Prices[], Partial<LiquidationBotSettings>, string, number]>([
    ['the stop wins where a candle reaches both', [[100, 104, 97, 100]], {}, 'sl', -40],
    ['the take profit', [QUIET, [100, 104, 99, 100]], {}, 'tp', 60],
    ['an open beyond the stop', [QUIET, [95, 100, 95, 100]], {}, 'sl', -100],
    ['an open beyond the liquidation costs the margin and no more', [QUIET, [70, 70, 70, 70]], {}, 'liq', -200],
    ['an open beyond the take profit comes before the fall', [QUIET, [105, 105, 90, 90]], {}, 'tp', 100],
    ['and so does an open right at it', [QUIET, [103, 103, 90, 90]], {}, 'tp', 60],
    ['a stop beyond the liquidation is never reached', [[100, 100, 80, 100]], { sl: 15 }, 'liq', -200],
    ['the entry candle counts for the time', [QUIET, [100, 101, 100, 101], QUIET], { bars: 2 }, 'time', 20],
    ['no time limit means sixty candles', [QUIET, [100, 101, 100, 101]], { bars: 0 }, 'end', 20],
  ])('%s', (_, later, settings, why, pnl) => {
    // Matching against a list of one also checks that there is exactly one trade. Its entry is in
    // candle 1, right after the signal.
    for (const d of [1, -1])
      expect(test(later, settings, d).trades).toMatchObject([{ i0: 1, why, pnl: expect.closeTo(pnl) }]);
  });

  it('pays the fees of entry and exit, and ignores a signal in the last candle', () => {
    // The target closes the trade at 103, so the fee is 20 × (100 + 103) × 0.001 = 4.06 and the
    // profit 60 − 4.06 = 55.94.
    const { stats, equity } = test([[100, 104, 100, 104]], { fee: 0.1 });
    expect(stats).toMatchObject({ fees: expect.closeTo(4.06), pf: Infinity, n: 1, hold: expect.closeTo(0.04) });
    expect(equity).toEqual([
      [0, 1000],
      [1, expect.closeTo(1055.94)],
    ]);
    expect(test([], {}).stats).toMatchObject({ n: 0, pf: 0, final: 1000 });
  });

  it('can enter again right after an exit, until the deposit is lost', () => {
    const pts = Array.from({ length: 9 }, (_, t) => ({ t, o: 100, h: 100, l: 50, c: 100, v: 0 }));
    const everywhere = pts.map(() => ({ l: 1, s: 0 }));
    // Each low of 50 hits the stop in the entry candle itself, so candles 1 to 8 hold one trade
    // each. A loss costs 4% of the balance, which leaves enough to go on.
    expect(runBacktest(pts, everywhere, SETTINGS).stats.n).toBe(8);
    // Without a stop, the first position is liquidated. Its margin is the whole deposit, so the
    // balance is 0 and no second trade follows.
    expect(runBacktest(pts, everywhere, { ...SETTINGS, sl: 0, size: 100 }).stats).toMatchObject({
      n: 1,
      liqs: 1,
      maxDd: 1,
    });
  });
});

describe('the optimisation', () => {
  /** Every seventh candle is moved up or down as a whole, which makes price gaps before and after it. */
  const pts = createRandomCandles(400).map((bar, i) => {
    const jump = i % 7 ? 1 : 1 + Math.sin(i) / 15;
    return { t: bar.t, o: bar.o * jump, h: bar.h * jump, l: bar.l * jump, c: bar.c * jump, v: 0 };
  }) satisfies Candle[];
  const liq = pts.map((_, i): CandleLiquidations => ({ l: 1000 * Math.sin(i) ** 2, s: 1000 * Math.sin(i * i) ** 2 }));
  const base = { dep: 500, fee: 0.05 };

  it.each(['defensive', 'neutral', 'aggressive'] as const)(
    'finds the same strategy as a backtest of every %s one',
    async (risk) => {
      // Here each strategy is simulated on its own, whereas the search simulates a group with
      // equal trades once. The limit of 3 is the search's own minimum for 400 candles.
      const counting = listStrategiesToTest(liq, risk)
        .map((strategy) => ({ strategy, ...runBacktest(pts, liq, { ...base, ...strategy }).stats }))
        .filter(({ n }) => n >= 3);
      const fitting = counting.filter(({ maxDd }) => maxDd <= RISK_LEVELS[risk].maxDd);
      // The sort is stable, so of equal strategies the earlier one stays first, as in the search.
      const [best] = fitting.toSorted((a, b) => b.ret - a.ret || b.pf - a.pf);
      const picked = findBestStrategy(pts, liq, risk, base);
      expect(picked).toMatchObject({
        cfg: { ...best?.strategy, risk },
        res: { stats: { ret: best?.ret } },
        tried: 3456,
        fits: fitting.length,
      });
      // Running in slices must give the same result, and the last step is reported even if the
      // time slice isn't used up.
      const told: number[] = [];
      expect(await findBestStrategy(pts, liq, risk, base, (done) => told.push(done))).toEqual(picked);
      expect(told.at(-1)).toBe(3456);
    },
  );

  it('chooses the smallest drawdown if no strategy is within the limit, and nothing if there are too few trades', () => {
    // A fee of 20% is charged on the leveraged position at entry and again at exit. Even 3 × 20%
    // of the balance then loses about 24% per trade.
    const costly = { dep: 500, fee: 20 };
    const drawdowns = listStrategiesToTest(liq, 'aggressive').map(
      (one) => runBacktest(pts, liq, { ...costly, ...one }).stats,
    );
    const least = Math.min(...drawdowns.filter(({ n }) => n >= 3).map(({ maxDd }) => maxDd));
    expect(findBestStrategy(pts, liq, 'neutral', costly)).toMatchObject({ fits: 0, cfg: { lev: 3, size: 20 } });
    // If no strategy made three trades, `res` is null and the minimum of an empty list is
    // Infinity, so both sides still agree.
    expect(findBestStrategy(pts, liq, 'aggressive', costly).res?.stats.maxDd ?? Infinity).toBe(least);
    // A single signal allows one trade at most, which is below the minimum of three.
    expect(findBestStrategy(pts, [{ l: 1, s: 0 }], 'neutral', base)).toMatchObject({ cfg: null, res: null });
  });
});
