/**
 * Adjusts the cost of opening balances. Some exchanges report only the average cost of the current holdings, which also
 * include later purchases.
 */
import { computeDiary } from '../../diary/days/compute-diary';
import { getAverageUnitCost } from '../../diary/figures/cost-basis';
import { NO_BITCOIN_AND_USDC_PRICES } from '../../diary/rates/market-snapshot';
import type { Operation } from '../../diary/types';
import { getDayOfMoment } from '../../foundation/time/clock';
import type { LinkedAccount } from './linked-account';

/**
 * The cost of an opening balance isn't adjusted if the opening balance makes up less than this fraction of the coin's
 * current holdings, because the result would be too inaccurate.
 */
const MIN_REMAINING_SHARE = 0.1;

/**
 * Adjusts the cost per unit of the opening balances. After all later operations, a coin's average purchase price in the
 * diary should then equal the average that the exchange reports.
 */
export function adjustOpeningBalanceCosts({ doc, snapshot }: LinkedAccount, ops: readonly Operation[]): void {
  const openings = ops.filter(({ api, cost }) => api === 'open' && cost);
  if (openings.length === 0) return;
  const computeAverages = (times: number): number[] => {
    const tried = ops.map((op) => (op.cost ? { ...op, cost: op.cost * times } : op));
    const computed = computeDiary(
      { ...doc, ops: tried, days: [] },
      NO_BITCOIN_AND_USDC_PRICES,
      getDayOfMoment(snapshot.at),
    );
    return openings.map(({ asset = '' }) => getAverageUnitCost(computed, asset) ?? 0);
  };
  const [once, twice] = [computeAverages(1), computeAverages(2)];
  for (const [i, op] of openings.entries()) {
    const { cost: reportedCost = 0 } = op;
    const [now = 0, more = 0] = [once[i], twice[i]];
    const left = (more - now) / reportedCost;
    const cost = reportedCost + (reportedCost - now) / left;
    if (left > MIN_REMAINING_SHARE && cost > 0) op.cost = cost;
  }
}
