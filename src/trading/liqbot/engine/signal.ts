/** Decides whether the liquidations of a candle are a signal to trade. */
import type { CandleLiquidations, Side, SignalRule } from './types';

/**
 * Returns whether the bot should buy or sell because of a candle's liquidations, or null if there is no signal. The
 * signal depends on whether more long or more short positions were liquidated. If `dir` doesn't allow the resulting
 * trade, the bot doesn't make the opposite one instead.
 */
export function getTradeSignal(
  candleLiquidations: CandleLiquidations | undefined,
  { thr: threshold = 0, dir, logic }: Partial<SignalRule>,
): Side | null {
  if (!candleLiquidations || !(threshold > 0)) return null;
  const { l: longs, s: shorts } = candleLiquidations;
  if (!(longs >= threshold || shorts >= threshold)) return null;
  const isBuy = logic === 'follow' ? longs < shorts : longs >= shorts;
  if (dir === (isBuy ? 'short' : 'long')) return null;
  return isBuy ? 'buy' : 'sell';
}

/**
 * Returns the given quantiles of the amounts liquidated per candle. For each candle, only the larger of the amounts of
 * long and short positions counts. Candles without liquidations are left out. All quantiles are 0 if there are no
 * liquidations.
 */
export function getLiquidationQuantiles(
  liquidations: readonly CandleLiquidations[],
  quantiles: readonly number[],
): number[] {
  const all = new Float64Array(liquidations.length);
  let count = 0;
  for (const entry of liquidations) {
    const usd = entry ? Math.max(entry.l, entry.s) : 0;
    if (usd > 0) all[count++] = usd;
  }
  const sizes = all.subarray(0, count).toSorted();
  return quantiles.map((quantile) => sizes[Math.min(count - 1, Math.floor(quantile * count))] ?? 0);
}

/**
 * Returns one quantile of the amounts liquidated per candle, for example the 95% quantile if `q` is 0.95. Candles
 * without liquidations are left out. Returns 0 if there are no liquidations at all.
 */
export function getLiquidationQuantile(liquidations: readonly CandleLiquidations[], q: number): number {
  return getLiquidationQuantiles(liquidations, [q])[0] ?? 0;
}
