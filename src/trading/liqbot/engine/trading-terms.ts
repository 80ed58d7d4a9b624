import { clamp } from '../../../foundation/helpers';
import type { LiquidationBotSettings } from './types';

/** The bot's settings as all its modes use them: percentages as fractions, and every value within its limits. */
export interface TradingTerms {
  deposit: number;
  leverage: number;
  size: number;
  /** The distance of the stop loss from the entry price as a fraction; 0 means none. */
  stop: number;
  take: number;
  bars: number;
  fee: number;
}

const toFraction = (percent = 0): number => Math.max(0, percent || 0) / 100;

export function getTradingTerms({
  dep = 0,
  lev,
  size,
  sl,
  tp,
  bars,
  fee,
}: Partial<LiquidationBotSettings>): TradingTerms {
  return {
    deposit: dep > 0 ? dep : 1000,
    leverage: Math.max(1, lev || 1),
    size: clamp(size || 20, 1, 100) / 100,
    stop: toFraction(sl),
    take: toFraction(tp),
    bars: Math.max(1, Math.round(bars || 60)),
    fee: toFraction(fee),
  };
}
