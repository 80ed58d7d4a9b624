/** The risk levels, and the strategies that are tested for each of them. */
import { getLiquidationQuantiles } from './signal';
import type { LiquidationBotSettings, CandleLiquidations, RiskLevel, LiquidationStrategy } from './types';

interface RiskParameters extends Record<'lev' | 'size' | 'sl' | 'tp' | 'bars', readonly number[]> {
  name: string;
  /** The liquidation thresholds to test, as quantiles of the past liquidations, such as 0.95. */
  q: readonly number[];
  maxDd: number;
}

/** The values that the optimisation tries at each risk level. `maxDd` is the level's maximum drawdown as a fraction. */
export const RISK_LEVELS: Readonly<Record<RiskLevel, RiskParameters>> = {
  defensive: {
    name: 'Защитный',
    lev: [1, 2, 3],
    size: [10, 20],
    sl: [0.5, 1, 1.5, 2],
    tp: [1, 2, 3, 4],
    q: [0.95, 0.98, 0.995],
    bars: [60, 240],
    maxDd: 0.1,
  },
  neutral: {
    name: 'Нейтральный',
    lev: [3, 5, 10],
    size: [20, 30],
    sl: [0.4, 0.7, 1, 1.5],
    tp: [0.8, 1.5, 2.5, 4],
    q: [0.9, 0.95, 0.98],
    bars: [30, 120],
    maxDd: 0.25,
  },
  aggressive: {
    name: 'Агрессивный',
    lev: [10, 20, 25],
    size: [30, 50],
    sl: [0.25, 0.4, 0.6, 1],
    tp: [0.6, 1, 2, 3],
    q: [0.8, 0.9, 0.95],
    bars: [20, 60],
    maxDd: 0.5,
  },
};

export function parseRiskLevel(name: unknown): RiskLevel {
  return name === 'defensive' || name === 'aggressive' ? name : 'neutral';
}

/**
 * The settings that the optimisation doesn't change. If `dirFixed` is true, it doesn't change the direction (`dir`)
 * either.
 */
export type FixedSettings = Partial<LiquidationBotSettings> & { dirFixed?: boolean };

/**
 * Returns the strategies to test: every combination of direction, logic and the risk level's parameters. The order
 * matters: of two strategies with the same result, the optimisation chooses the earlier one.
 */
export function listStrategiesToTest(
  liquidations: readonly CandleLiquidations[],
  riskName: string,
  fixedSettings: FixedSettings = {},
): LiquidationStrategy[] {
  const level = RISK_LEVELS[parseRiskLevel(riskName)];
  const thresholds = new Set(getLiquidationQuantiles(liquidations, level.q).filter((threshold) => threshold > 0));
  const directions = fixedSettings.dirFixed ? [fixedSettings.dir ?? 'both'] : (['both', 'long', 'short'] as const);
  const strategies: LiquidationStrategy[] = [];
  for (const threshold of thresholds)
    for (const dir of directions)
      for (const logic of ['revert', 'follow'] as const)
        for (const lev of level.lev)
          for (const size of level.size)
            for (const sl of level.sl)
              for (const tp of level.tp)
                for (const bars of level.bars) strategies.push({ thr: threshold, dir, logic, lev, size, sl, tp, bars });
  return strategies;
}
