/**
 * Converts between times and indexes of candles. A time between two candles gets a fractional index. Times before the
 * first and after the last candle are converted as if candles continued there.
 */
import { binarySearch } from '../../../foundation/lists';
import { DAY } from '../../../foundation/time/durations';

export class CandleIndexConverter {
  /** The assumed time between two candles that come before the first one. */
  private readonly earlierInterval: number;
  /** The assumed time between two candles that come after the last one. */
  private readonly laterInterval: number;
  private readonly first: number;
  private readonly last: number;

  constructor(
    private readonly candles: readonly { t: number }[],
    tfMs?: number | null,
  ) {
    this.first = this.getOpenTime(0);
    this.last = this.getOpenTime(candles.length - 1);
    const average = candles.length > 1 ? (this.last - this.first) / (candles.length - 1) : 0;
    // Stock exchanges close, so the candles of a share are farther apart than they are long. With their length alone, a
    // line would change its slope as soon as the candles at its ends are loaded.
    this.earlierInterval = Math.max(tfMs ?? 0, average) || DAY;
    // While an exchange is open, the next candles of an hour or a minute follow without a pause.
    this.laterInterval = tfMs && tfMs < DAY ? tfMs : this.earlierInterval;
  }

  private getOpenTime(index: number): number {
    return this.candles[index]?.t ?? 0;
  }

  /** Returns the fractional index of the candle at a time. */
  idxOf(t: number): number {
    const lastIndex = this.candles.length - 1;
    if (lastIndex < 0) return 0;
    if (t >= this.last) return lastIndex + (t - this.last) / this.laterInterval;
    if (t <= this.first) return (t - this.first) / this.earlierInterval;
    const next = binarySearch(1, lastIndex, (i) => this.getOpenTime(i) <= t);
    const before = this.getOpenTime(next - 1);
    return next - 1 + (t - before) / Math.max(1, this.getOpenTime(next) - before);
  }

  timeOf(index: number): number {
    const lastIndex = this.candles.length - 1;
    if (index >= lastIndex) return this.last + (index - lastIndex) * this.laterInterval;
    if (index <= 0) return this.first + index * this.earlierInterval;
    const whole = Math.floor(index);
    return this.getOpenTime(whole) + (index - whole) * (this.getOpenTime(whole + 1) - this.getOpenTime(whole));
  }

  /** Returns the time that is `count` candles after `t`, in whole milliseconds. */
  later(t: number, count: number): number {
    return this.candles.length === 0 ? t : Math.round(this.timeOf(this.idxOf(t) + count));
  }

  /** Returns the open time of the candle whose middle is nearest to this time on the screen. */
  getNearestCandleOpenTime(t: number): number {
    return this.getCandleOpenTime(t, Math.round);
  }

  getOpenTimeOfCandleAt(t: number): number {
    return this.getCandleOpenTime(t, (index) => Math.floor(index + 1e-6));
  }

  private getCandleOpenTime(t: number, round: (index: number) => number): number {
    return this.candles.length === 0 ? t : Math.round(this.timeOf(round(this.idxOf(t))));
  }
}
