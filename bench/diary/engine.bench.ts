/**
 * The time to compute all figures of a ten-year diary, compared with a plain loop over the same operations and prices.
 */
import { NO_BITCOIN_AND_USDC_PRICES } from '../../src/diary/rates/market-snapshot';
import { migrateDiary } from '../../src/diary/opening/migrate';
import type { Diary } from '../../src/diary/types';
import { computeDiary } from '../../src/diary/days/compute-diary';
import { createLongHistory } from '../long-history';
import { getLastMedian, measure } from '../measure';

/**
 * The engine may take this many times as long as `plainLoop`, since the engine also handles categories and three
 * currencies.
 */
const MAX_TIMES_THE_LOOP = 5;

const doc = createLongHistory();
migrateDiary(doc);

/** Computes only the portfolio's value on each day, and returns the sum of these values. */
function plainLoop({ ops, days }: Diary): number {
  const held: Record<string, number> = {};
  const add = (id: string | undefined, units: number): void => {
    if (id) held[id] = (held[id] ?? 0) + units;
  };
  let next = 0;
  let sum = 0;
  for (const { d, assets } of days) {
    for (let op = ops[next]; op && op.d <= d; op = ops[++next]) {
      const sign = op.type === 'sell' || op.type === 'transfer' ? -1 : 1;
      add(op.asset, sign * (op.qty ?? 0));
      if (op.fund) add(op.fund, -sign * (op.qty ?? 0) * (op.price ?? 0) - (op.fee ?? 0));
      add(op.toAsset, op.qty ?? 0);
    }
    for (const id in held) sum += (held[id] ?? 0) * (id === 'USDT' ? 1 : (assets?.[id]?.p ?? 0));
  }
  return sum;
}

await measure('plain loop over ten years', () => plainLoop(doc));
const loop = getLastMedian();
await measure('rebuild of ten years', () => computeDiary(doc, NO_BITCOIN_AND_USDC_PRICES), {
  limitHere: MAX_TIMES_THE_LOOP * loop,
});
