/** When a candle's liquidations call for a trade. */
import type { Liquidated, Side, SignalRule } from './types';

/** The larger side decides alone: where its trade isn't allowed, the smaller one isn't tried. */
export function signal(liquidated: Liquidated | undefined, { thr = 0, dir, logic }: Partial<SignalRule>): Side | null {
  if (!liquidated || !(thr > 0)) return null;
  const { l: longs, s: shorts } = liquidated;
  if (!(longs >= thr || shorts >= thr)) return null;
  const buys = logic === 'follow' ? longs < shorts : longs >= shorts;
  if (dir === (buys ? 'short' : 'long')) return null;
  return buys ? 'buy' : 'sell';
}

/** The size that this share of the candles with liquidations stay under; 0 when none has any. */
export function quantile(liq: readonly Liquidated[], q: number): number {
  const sizes = Float64Array.from(liq, (one) => (one ? Math.max(one.l, one.s) : 0))
    .filter((usd) => usd > 0)
    .toSorted();
  return sizes[Math.min(sizes.length - 1, Math.floor(q * sizes.length))] ?? 0;
}
