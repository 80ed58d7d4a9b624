/** Generates the latest trades of a pair for the simulated exchanges, so that they match the pair's candles. */
import type { Pair } from '../coins';
import { createSeededRandomSource } from '../random';

export interface SimulatedTrade {
  id: number;
  t: number;
  p: number;
  q: number;
  /** Whether the taker was the buyer. */
  buy: boolean;
}

const MAX_SECONDS = 1800;

/**
 * Generates the trades of one second. Together they match the second's candle: its volume, its close, and roughly its
 * open.
 */
function generateTradesOfSecond(pair: Pair, start: number): SimulatedTrade[] {
  const { o, c, v } = pair.bar(start, start + 1000);
  const random = createSeededRandomSource(`${pair.sym}/trades/${start}`);
  const count = 1 + Math.floor(random() * 4);
  const weights = Array.from({ length: count }, () => 0.05 + random() ** 3);
  const weight = weights.reduce((sum, part) => sum + part, 0);
  let t = start + Math.floor(random() * 300);
  return weights.map((part, i) => {
    const trade = {
      id: (start / 1000) * 10 + i,
      t,
      p: o + ((c - o) * (i + 1)) / count,
      q: (v * part) / weight,
      buy: random() < (c > o ? 0.65 : 0.35),
    };
    // Several trades may have the same time, because one order can be filled by several others.
    if (random() > 0.3) t = Math.min(start + 999, t + 1 + Math.floor(random() * 200));
    return trade;
  });
}

/** Returns up to `limit` of the latest trades, oldest first. Trades older than half an hour are left out. */
export function generateLatestTrades(pair: Pair, now: number, limit: number): SimulatedTrade[] {
  const found: SimulatedTrade[][] = [];
  let count = 0;
  const last = Math.floor(now / 1000) * 1000;
  for (let back = 0; count < limit && back < MAX_SECONDS; back++) {
    const trades = generateTradesOfSecond(pair, last - back * 1000).filter(({ t }) => t <= now);
    found.push(trades);
    count += trades.length;
  }
  return found.toReversed().flat().slice(-limit);
}
