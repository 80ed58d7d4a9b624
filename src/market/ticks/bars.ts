/** Builds candles from trades. */
import type { LiveTrade } from './trades';
import type { Candle } from '../types';

type Trade = Pick<LiveTrade, 't' | 'p' | 'q'>;

function opened(t: number, { p, q }: Trade): Candle {
  return { t, o: p, h: p, l: p, c: p, v: q };
}

function extended(bar: Candle, { p, q }: Trade): Candle {
  return { t: bar.t, o: bar.o, h: Math.max(bar.h, p), l: Math.min(bar.l, p), c: p, v: (bar.v ?? 0) + q };
}

/** Returns the current candle after one more trade. Null when the trade belongs to an earlier candle. */
export function step(last: Candle | null | undefined, trade: Trade, { ms }: { ms: number }): Candle | null {
  const t = Math.floor(trade.t / ms) * ms;
  if (!last || t > last.t) return opened(t, trade);
  return t === last.t ? extended(last, trade) : null;
}

/** Builds candles of `ms` milliseconds from trades. */
export function timeBars(trades: readonly Trade[], ms: number): Candle[] {
  const bars: Candle[] = [];
  for (const trade of trades) {
    const last = bars.at(-1);
    const bar = step(last, trade, { ms });
    if (!bar) continue;
    if (bar.t === last?.t) bars[bars.length - 1] = bar;
    else bars.push(bar);
  }
  return bars;
}
