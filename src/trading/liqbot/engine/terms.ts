import { clamp } from '../../../foundation/helpers';
import type { BotSettings } from './types';

/** The settings as a test, the simulator and the live bot all trade by them: in fractions, and within their limits. */
export interface TradingTerms {
  deposit: number;
  leverage: number;
  size: number;
  /** 0 is none. */
  stop: number;
  take: number;
  bars: number;
  fee: number;
}

const fraction = (perCent = 0): number => Math.max(0, perCent || 0) / 100;

export function getTradingTerms({ dep = 0, lev, size, sl, tp, bars, fee }: Partial<BotSettings>): TradingTerms {
  return {
    deposit: dep > 0 ? dep : 1000,
    leverage: Math.max(1, lev || 1),
    size: clamp(size || 20, 1, 100) / 100,
    stop: fraction(sl),
    take: fraction(tp),
    bars: Math.max(1, Math.round(bars || 60)),
    fee: fraction(fee),
  };
}
