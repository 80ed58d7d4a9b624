// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { addDays } from '../../foundation/time/days';
import type { RebalancingResult } from '../rebalance/run-simulation';
import { createWeightedAsset } from '../rebalance/rebalance-settings';
import { simulateRebalancing } from '../rebalance/simulate';
import { calculatePerformance } from '../rebalance/performance';
import { getStepTime } from '../rebalance/simulation-steps';
import { renderRebalancingResult } from './result-card';

// The short list shows 15 trades and a full page 100. Pages count from 0, so page 2 begins after
// 200 trades and has the remaining 49.
test.each([
  [null, 15],
  [0, 100],
  [2, 49],
])('of 249 trades page %s lists %i', (page, listed) => {
  // 250 days have 249 price changes between them, one for each expected trade.
  const steps = Array.from({ length: 250 }, (_, i) => addDays('2026-01-01', i));
  const cats = [{ name: 'A', target: 0.5, assets: [createWeightedAsset('A', 1)] }];
  // The price alternates between 10 and 20, far beyond the threshold of 5 points. Of 1000 dollars,
  // 500 buy the asset. After the first doubling it is worth 1000 of 1500, or 66.7% against a
  // target of 50%, so the bot must trade.
  const sim = simulateRebalancing(
    { cats, threshold: 5, mode: 'pp', freq: 'D', fee: 0, capital: 1000 },
    {
      AUSDT: steps.map((day, i) => [getStepTime(day), i % 2 ? 20 : 10]),
    },
    steps,
  );
  // The strategy and the holding share the same figures, and bitcoin is null, because the test
  // checks the rendering and not the comparison.
  const figures = calculatePerformance(sim.equity);
  const result = {
    sim,
    s: figures,
    h: figures,
    b: null,
    btc: null,
    from: 0,
    to: 0,
    tf: '1D',
    note: '',
  } as RebalancingResult;
  const text = renderRebalancingResult(result, '', page).toString();
  // Counts the class name in the markup, so it must occur exactly once in each row of a trade.
  expect(text.match(/bot-trade/g)).toHaveLength(listed);
  // Only values that can be negative have a sign.
  expect(text.replace(/<[^>]*>/g, '')).toMatch(/Доходность[+−]\d.*Волатильность \(год\.\)\d/s);
});
