/** Estimates from the candles alone at which prices leveraged positions would be liquidated. */
import { binarySearch } from '../../../foundation/lists';
import type { Candle } from '../../model/types';
import type { ParamValues } from '../parameter-rules';
import { getTypicalPrice } from './averages';
import { getCandleVolume } from './volumes';

export interface LiquidationLevel {
  /** The index of the candle at which the positions were opened. */
  i: number;
  /** The index of the first later candle that reached the liquidation price, or the number of candles if none has. */
  end: number;
  price: number;
  /**
   * The estimated value of the positions, calculated from the candle's volume. If the volume is unknown or 0, the
   * estimate uses the difference between the candle's high and low instead.
   */
  amt: number;
  side: 'long' | 'short';
}

export interface LiquidationLevels {
  levels: LiquidationLevel[];
  /** The number of candles in the chart. A level whose `end` equals this number hasn't been reached by any candle. */
  n: number;
}

const LEVERAGE = [
  { times: 10, key: 'lev10', weight: 0.2 },
  { times: 25, key: 'lev25', weight: 0.3 },
  { times: 50, key: 'lev50', weight: 0.3 },
  { times: 100, key: 'lev100', weight: 0.2 },
] as const;

/**
 * Finds the first later candle whose low reaches a price. Candles are added from the last to the first. This is a
 * monotonic stack: a candle is removed when an earlier candle with the same or a lower low is added, because the
 * earlier candle reaches the same prices first.
 */
class LaterLows {
  /**
   * Candles that come after the current one, from the farthest to the nearest. A candle is listed only if its low is
   * below the lows of all candles between it and the current one.
   */
  private readonly records: { index: number; low: number }[] = [];

  add(index: number, low: number): void {
    while ((this.records.at(-1)?.low ?? -Infinity) >= low) this.records.pop();
    this.records.push({ index, low });
  }

  firstToReach(price: number): number | undefined {
    const above = binarySearch(0, this.records.length, (i) => (this.records[i]?.low ?? Infinity) <= price);
    return this.records[above - 1]?.index;
  }
}

/**
 * Estimates at which prices the leveraged positions that were opened during the last `lookback` candles would be
 * liquidated.
 */
export function estimateLiquidationLevels(
  candles: readonly Candle[],
  params: Partial<ParamValues> = {},
): LiquidationLevels {
  const n = candles.length;
  const used = LEVERAGE.filter(({ key }) => params[key] !== false);
  const weights = used.reduce((sum, { weight }) => sum + weight, 0);
  const lows = new LaterLows();
  // This list contains negated prices, so that highs can be searched like lows.
  const highs = new LaterLows();
  const byCandle: LiquidationLevel[][] = [];
  for (let i = n - 1; i >= n - (params.lookback ?? 600); i--) {
    const candle = candles[i];
    if (!candle) break;
    const typical = getTypicalPrice(candle);
    const amount = (getCandleVolume(candle) ?? 0) * typical || candle.h - candle.l || 1;
    const levelsAt = ({ times, weight }: (typeof used)[number]): LiquidationLevel[] => {
      const amt = (amount * weight) / weights / 2;
      const long = typical * (1 - 1 / times);
      const short = typical * (1 + 1 / times);
      return [
        { i, end: lows.firstToReach(long) ?? n, price: long, amt, side: 'long' },
        { i, end: highs.firstToReach(-short) ?? n, price: short, amt, side: 'short' },
      ];
    };
    if (typical > 0) byCandle.push(used.flatMap(levelsAt));
    lows.add(i, candle.l);
    highs.add(i, -candle.h);
  }
  return { levels: byCandle.toReversed().flat(), n };
}
