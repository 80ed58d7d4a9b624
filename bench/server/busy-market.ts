/** Creates random liquidations like those on a busy market within three months. */
import type { ReportedLiquidation } from '../../server/liquidations/liquidation';
import type { LiquidationStore } from '../../server/liquidations/record/liquidation-store';
import { LIQUIDATION_STREAMS } from '../../server/liquidations/streams';
import { createSeededRandomSource, drawNormallyDistributedNumber } from '../../server/simulated/random';
import { DAY } from '../../src/foundation/time/durations';

const BATCH_SIZE = 100_000;
const COINS = 500;

const now = Date.now();
const random = createSeededRandomSource('bench');

/**
 * Returns a random liquidation. `position` is its place within the last three months, from 0 to 1. A seventh of the
 * liquidations are of the first coin, and one in sixty is above 100,000 dollars.
 */
export function createRandomLiquidation(position: number): ReportedLiquidation {
  const sym = `C${Math.floor(COINS * random() ** 3.2)}`;
  return {
    at: Math.floor(now - 90 * DAY * (1 - position)),
    sym,
    ex: LIQUIDATION_STREAMS[Math.floor(LIQUIDATION_STREAMS.length * random() ** 1.5)]?.ex ?? '',
    side: random() < 0.6 ? 'long' : 'short',
    usd: Math.ceil(900 * Math.exp(2.2 * drawNormallyDistributedNumber(random))),
    price: 100 + random(),
    pair: `${sym}USDT`,
  };
}

export function addLiquidations(store: LiquidationStore, count: number): void {
  for (let done = 0; done < count; done += BATCH_SIZE) {
    store.add(Array.from({ length: BATCH_SIZE }, (_, i) => createRandomLiquidation((done + i) / count)));
  }
}
