/**
 * Simulates the trades that the liquidation bot would have made on past candles, and calculates their profit, fees and
 * largest drawdown.
 */
import type { Candle } from '../../../market/types';
import { type TradingTerms, getTradingTerms } from './trading-terms';
import {
  findSignalEntries,
  getLiquidationPrice,
  createPriceArrays,
  type RoundTrip,
  simulateNonOverlappingRoundTrips,
} from './round-trips';
import type { LiquidationBotSettings, CandleLiquidations, BacktestStats, BacktestResult, BacktestTrade } from './types';

/** No more positions are opened when the balance falls to this amount in dollars. */
const MIN_TRADING_BALANCE = 1;

/**
 * Receives each counted trade together with the balance after it. `exit` and `why` in `trade` can
 * differ from those in `roundTrip`, because a gap past the liquidation price is only recognised
 * here.
 */
type OnTrade = (
  roundTrip: RoundTrip,
  trade: Pick<BacktestTrade, 'exit' | 'why' | 'qty' | 'margin' | 'pnl' | 'fee'>,
  equity: number,
) => void;

/**
 * Computes the balance and the statistics of a series of trades. The drawdown counts only the balance after each trade.
 */
export function calculateBacktestStats(
  roundTrips: readonly RoundTrip[],
  terms: TradingTerms,
  onTrade?: OnTrade,
): BacktestStats {
  const { deposit, size, leverage, fee: rate } = terms;
  let equity = deposit;
  let peak = deposit;
  const sums = { n: 0, wins: 0, longs: 0, liqs: 0, fees: 0, maxDd: 0 };
  const results = { gained: 0, lost: 0 };
  for (const roundTrip of roundTrips) {
    // The negated comparison also ends the loop when the balance is NaN. Round trips after this
    // point are missing from all figures.
    if (!(equity > MIN_TRADING_BALANCE)) break;
    const { d, entry } = roundTrip;
    const liquidationPrice = getLiquidationPrice(entry, d, leverage);
    // A candle can open so far beyond the stop that it is past the liquidation price too.
    // Multiplying by `d` reverses the comparison for shorts. The check needs the leverage of
    // `terms`, as the optimisation reuses the same round trips for strategies with different
    // leverages.
    const liquidated = roundTrip.why === 'liq' || (roundTrip.gapped && d * roundTrip.exit < d * liquidationPrice);
    const exit = liquidated ? liquidationPrice : roundTrip.exit;
    // The margin is a share of the current balance, not of the deposit, so results compound.
    const margin = equity * size;
    const qty = (margin * leverage) / entry;
    const fee = qty * (entry + exit) * rate;
    // A liquidation costs the whole margin whatever the exit price. The fee comes on top, so the
    // balance can fall below zero if `size` is 1.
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
    onTrade?.(roundTrip, { exit, why: liquidated ? 'liq' : roundTrip.why, qty, margin, pnl, fee }, equity);
  }
  const { n, wins, longs } = sums;
  // Without trades, `winRate` and `avg` are 0 instead of NaN. `pf` is 0 if nothing was gained, and
  // Infinity if there were gains but no losses.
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

function getHoldReturn(candles: readonly Candle[]): number {
  const [first, last] = [candles[0], candles.at(-1)];
  return first && last && candles.length > 1 && first.o > 0 ? last.c / first.o - 1 : 0;
}

/**
 * The two lists must match by index: liquidations at index 4 open a position at the opening of
 * candle 5. Candles beyond the end of `liquidations` give no signal.
 */
export function runBacktest(
  candles: readonly Candle[],
  liquidations: readonly CandleLiquidations[],
  settings: Partial<LiquidationBotSettings>,
): BacktestResult {
  const terms = getTradingTerms(settings);
  const timeOf = (index: number): number => candles[index]?.t ?? 0;
  const trades: BacktestTrade[] = [];
  const equity: BacktestResult['equity'] = [[timeOf(0), terms.deposit]];
  const roundTrips = simulateNonOverlappingRoundTrips(
    createPriceArrays(candles),
    findSignalEntries(candles.length, liquidations, settings),
    terms,
  );
  // `equity` starts with the deposit, so it has one point more than `trades`.
  const figures = calculateBacktestStats(roundTrips, terms, ({ d, i0, i1, entry }, trade, equityAfter) => {
    trades.push({ side: d > 0 ? 'buy' : 'sell', i0, t0: timeOf(i0), entry, i1, t1: timeOf(i1), ...trade });
    equity.push([timeOf(i1), equityAfter]);
  });
  return { trades, equity, stats: { ...figures, hold: getHoldReturn(candles) } };
}
