/** Tests the liquidation bot on history. */
import type { Candle } from '../../../market/types';
import { type TradingTerms, getTradingTerms } from './terms';
import { findEntries, getLiquidationPrice, pricesOf, type RoundTrip, simulateRoundTrips } from './round-trips';
import type { BotSettings, CandleLiquidations, TestFigures, TestResult, TestTrade } from './types';

/** In dollars. No more positions are opened when the balance falls to this amount. */
const RUINED = 1;

type Booked = (
  trip: RoundTrip,
  trade: Pick<TestTrade, 'exit' | 'why' | 'qty' | 'margin' | 'pnl' | 'fee'>,
  equity: number,
) => void;

/**
 * Computes the balance and the statistics of a series of trades. The drawdown counts only the balance after each trade.
 */
export function settle(trips: readonly RoundTrip[], terms: TradingTerms, booked?: Booked): TestFigures {
  const { deposit, size, leverage, fee: rate } = terms;
  let equity = deposit;
  let peak = deposit;
  const sums = { n: 0, wins: 0, longs: 0, liqs: 0, fees: 0, maxDd: 0 };
  const results = { gained: 0, lost: 0 };
  for (const trip of trips) {
    if (!(equity > RUINED)) break;
    const { d, entry } = trip;
    const ruin = getLiquidationPrice(entry, d, leverage);
    const liquidated = trip.why === 'liq' || (trip.gapped && d * trip.exit < d * ruin);
    const exit = liquidated ? ruin : trip.exit;
    const margin = equity * size;
    const qty = (margin * leverage) / entry;
    const fee = qty * (entry + exit) * rate;
    const pnl = (liquidated ? -margin : qty * (exit - entry) * d) - fee;

    equity += pnl;
    if (equity > peak) peak = equity;
    else sums.maxDd = Math.max(sums.maxDd, (peak - equity) / peak);
    sums.n++;
    sums.fees += fee;
    if (d > 0) sums.longs++;
    if (liquidated) sums.liqs++;
    if (pnl > 0) {
      sums.wins++;
      results.gained += pnl;
    } else results.lost -= pnl;
    booked?.(trip, { exit, why: liquidated ? 'liq' : trip.why, qty, margin, pnl, fee }, equity);
  }
  const { n, wins, longs } = sums;
  return {
    ...sums,
    start: deposit,
    final: equity,
    ret: (equity - deposit) / deposit,
    winRate: n && wins / n,
    pf: results.gained && results.gained / results.lost,
    avg: n && (equity - deposit) / n,
    shorts: n - longs,
  };
}

function holdReturn(pts: readonly Candle[]): number {
  const [first, last] = [pts[0], pts.at(-1)];
  return first && last && pts.length > 1 && first.o > 0 ? last.c / first.o - 1 : 0;
}

export function backtest(
  pts: readonly Candle[],
  liq: readonly CandleLiquidations[],
  settings: Partial<BotSettings>,
): TestResult {
  const terms = getTradingTerms(settings);
  const timeOf = (index: number): number => pts[index]?.t ?? 0;
  const trades: TestTrade[] = [];
  const equity: TestResult['equity'] = [[timeOf(0), terms.deposit]];
  const trips = simulateRoundTrips(pricesOf(pts), findEntries(pts.length, liq, settings), terms);
  const figures = settle(trips, terms, ({ d, i0, i1, entry }, trade, after) => {
    trades.push({ side: d > 0 ? 'buy' : 'sell', i0, t0: timeOf(i0), entry, i1, t1: timeOf(i1), ...trade });
    equity.push([timeOf(i1), after]);
  });
  return { trades, equity, stats: { ...figures, hold: holdReturn(pts) } };
}
