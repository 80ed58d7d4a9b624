/** Decides whether the liquidations of a candle are a signal to trade. */
import type { CandleLiquidations, Side, SignalRule } from './types';

/**
 * Returns the side of the trade, or null. Only the side with more liquidations counts, even if its trade isn't allowed
 * by `dir`.
 */
export function signal(
  liquidated: CandleLiquidations | undefined,
  { thr = 0, dir, logic }: Partial<SignalRule>,
): Side | null {
  if (!liquidated || !(thr > 0)) return null;
  const { l: longs, s: shorts } = liquidated;
  if (!(longs >= thr || shorts >= thr)) return null;
  const buys = logic === 'follow' ? longs < shorts : longs >= shorts;
  if (dir === (buys ? 'short' : 'long')) return null;
  return buys ? 'buy' : 'sell';
}

/**
 * Returns the given quantiles of the liquidated amounts. Candles without liquidations are left out. Returns 0 if there
 * are none.
 */
export function getLiquidationQuantiles(liq: readonly CandleLiquidations[], shares: readonly number[]): number[] {
  const all = new Float64Array(liq.length);
  let count = 0;
  for (const one of liq) {
    const usd = one ? Math.max(one.l, one.s) : 0;
    if (usd > 0) all[count++] = usd;
  }
  const sizes = all.subarray(0, count).toSorted();
  return shares.map((q) => sizes[Math.min(count - 1, Math.floor(q * count))] ?? 0);
}

export function quantile(liq: readonly CandleLiquidations[], q: number): number {
  return getLiquidationQuantiles(liq, [q])[0] ?? 0;
}
