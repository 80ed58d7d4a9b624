/*
 * Checks how a backtest result writes its percentages: returns carry a sign, a drawdown of 0.05
 * appears as −5,0%, and a winning share of 2/3 has no sign.
 */
import { expect, test } from 'vitest';
import { renderBacktestResult } from './backtest-result';

test('the return of a bot is written with a sign, and the share of winning trades without one', () => {
  const stats = { start: 1000, final: 1100, ret: 0.1, n: 3, wins: 2, winRate: 2 / 3, pf: 2, maxDd: 0.05 };
  const others = { fees: 1, avg: 1, longs: 2, shorts: 1, liqs: 0, hold: -0.2 };
  const shown = renderBacktestResult({
    from: 0,
    to: 1,
    tf: '1h',
    stats: { ...stats, ...others },
    equity: [],
    trades: [],
  });
  // Without the tags, a label stands right before its figure.
  const text = shown.toString().replace(/<[^>]*>/g, '');
  for (const figure of ['Доходность+10,0%', 'просадка−5,0%', 'Прибыльных66,7%', 'держу−20,0%'])
    expect(text).toContain(figure);
});
