/** Three months of liquidations on a busy market. */
import type { ReportedLiquidation } from '../../server/liquidations/liquidation';
import type { LiquidationStore } from '../../server/liquidations/record/liquidation-store';
import { LIQUIDATION_STREAMS } from '../../server/liquidations/streams';
import { createRandom, normal } from '../../server/simulated/random';
import { DAY } from '../../src/foundation/time/durations';

const AT_ONCE = 100_000;
const COINS = 500;

const now = Date.now();
const luck = createRandom('bench');

/**
 * `position` is the place within the three months, from 0 to 1. A seventh of the liquidations are of the first coin,
 * and one in sixty is above 100,000 dollars.
 */
export function liquidation(position: number): ReportedLiquidation {
  const sym = `C${Math.floor(COINS * luck() ** 3.2)}`;
  return {
    at: Math.floor(now - 90 * DAY * (1 - position)),
    sym,
    ex: LIQUIDATION_STREAMS[Math.floor(LIQUIDATION_STREAMS.length * luck() ** 1.5)]?.ex ?? '',
    side: luck() < 0.6 ? 'long' : 'short',
    usd: Math.ceil(900 * Math.exp(2.2 * normal(luck))),
    price: 100 + luck(),
    pair: `${sym}USDT`,
  };
}

export function fill(store: LiquidationStore, count: number): void {
  for (let done = 0; done < count; done += AT_ONCE) {
    store.add(Array.from({ length: AT_ONCE }, (_, i) => liquidation((done + i) / count)));
  }
}
