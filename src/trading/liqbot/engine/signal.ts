/** When a candle's liquidations call for a trade. */
import type { CandleLiquidations, Side, SignalRule } from './types';

/** The larger side decides alone: where its trade isn't allowed, the smaller one isn't tried. */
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

/** For each share, the size that so much of the candles with liquidations stay under; 0 when none has any. */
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
