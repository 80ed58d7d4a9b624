/**
 * Calculates the price of an instrument for every second since 2010 from its name, its typical behaviour and the time,
 * so nothing has to be stored. Each day is a candle that is split into shorter ones. Together they have the day's open,
 * close, high, low and volume, so candles of all lengths match each other.
 */
import { DAY, HOUR, MINUTE, SECOND } from '../../src/foundation/time/durations';
import { type RandomSource, createSeededRandomSource, drawNormallyDistributedNumber } from './random';

export interface Bar {
  o: number;
  h: number;
  l: number;
  c: number;
  /** The volume in units of the instrument. */
  v: number;
}

export interface PriceBehaviour {
  /** The approximate price at the start of 2026. */
  price: number;
  /** The typical daily change, as a fraction. */
  swing: number;
  /** The yearly growth, as a fraction. */
  growth?: number;
  /** The typical trading volume of a day, in the currency of the price. */
  turnover?: number;
  /** How much the price moves together with the rest of its market, from 0 to 1. */
  follows?: number;
  /** The number of days after which half of a rise or fall is reversed. */
  memory?: number;
  /** Whether the instrument is traded only on weekdays. Its price then continues on Monday where it ended on Friday. */
  weekdays?: boolean;
}

/** The lengths of candles, and into how many shorter ones each is split. */
const LEVELS = [
  { ms: DAY, parts: 24 },
  { ms: HOUR, parts: 60 },
  { ms: MINUTE, parts: 60 },
  { ms: SECOND, parts: 1 },
] as const;
export const FIRST_TRADING_DAY = Date.UTC(2010, 0, 1);
const FIRST_DAY = FIRST_TRADING_DAY / DAY;
const PRICE_ANCHOR_DAY = Date.UTC(2026, 0, 1) / DAY;
const MAX_CACHED_SPLITS = 300;

/**
 * The date to which some tests set the market. On this day, prices are close to those in the lists of coins and shares.
 */
const FROZEN_DAY = Date.UTC(2025, 10, 9) / DAY;
/** The part of the typical daily change that remains while the market is frozen. */
const FROZEN_SWING_SHARE = 0.1;
/**
 * `shift` is the difference between the market's time and the real one, in milliseconds. From the day `quietFrom` on
 * (counted in days since 1970), prices hardly change.
 */
let marketDate = { shift: 0, quietFrom: Infinity };

/** For tests: sets the market to a fixed date, from which prices hardly change. */
export function moveSimulatedMarketToQuietDay(): void {
  marketDate = { shift: FROZEN_DAY * DAY - Math.floor(Date.now() / DAY) * DAY, quietFrom: FROZEN_DAY - 1 };
}

const WEEK = 7 * DAY;
/**
 * The Monday from which `skipWeekends` counts weeks. It is the day after `FROZEN_DAY`, which is the date of the
 * simulated market in some tests. Because the two days are so close, leaving out weekends hardly changes the dates in
 * these tests.
 */
const REFERENCE_MONDAY = (FROZEN_DAY + 1) * DAY;

/** Converts a time to a time scale without weekends, on which Monday follows directly after Friday. */
function skipWeekends(time: number): number {
  const weeks = Math.floor((time - REFERENCE_MONDAY) / WEEK);
  return REFERENCE_MONDAY + weeks * 5 * DAY + Math.min(time - REFERENCE_MONDAY - weeks * WEEK, 5 * DAY);
}

function reflectIntoRange(price: number, low: number, high: number): number {
  const folded = price > high ? 2 * high - price : price < low ? 2 * low - price : price;
  return Math.min(high, Math.max(low, folded));
}

/** Splits a candle into shorter ones that together have its open, close, high, low and volume. */
function splitBar(bar: Bar, parts: number, next: RandomSource): Bar[] {
  const step = (bar.h - bar.l) / (1.6 * Math.sqrt(parts));
  const walk = [0];
  for (let i = 0; i < parts; i++) walk.push((walk[i] ?? 0) + drawNormallyDistributedNumber(next));
  const drift = (walk[parts] ?? 0) / parts;
  const prices = walk.map((at, i) =>
    i === 0
      ? bar.o
      : i === parts
        ? bar.c
        : reflectIntoRange(bar.o + ((bar.c - bar.o) * i) / parts + step * (at - drift * i), bar.l, bar.h),
  );

  const weights = prices
    .slice(1)
    .map((to, i) => 0.3 + next() + (step > 0 ? Math.abs(to - (prices[i] ?? to)) / step : 0));
  const weight = weights.reduce((sum, part) => sum + part, 0);
  const bars = prices.slice(1).map((c, i): Bar => {
    const o = prices[i] ?? c;
    return {
      o,
      c,
      h: Math.min(bar.h, Math.max(o, c) + step * 0.5 * next()),
      l: Math.max(bar.l, Math.min(o, c) - step * 0.5 * next()),
      v: (bar.v * (weights[i] ?? 0)) / weight,
    };
  });
  const top = bars.reduce((best, part) => (part.h > best.h ? part : best));
  const bottom = bars.reduce((best, part) => (part.l < best.l ? part : best));
  top.h = bar.h;
  bottom.l = bar.l;
  return bars;
}

function joinBars(earlier: Bar | null, later: Bar): Bar {
  if (!earlier) return later;
  return {
    o: earlier.o,
    h: Math.max(earlier.h, later.h),
    l: Math.min(earlier.l, later.l),
    c: later.c,
    v: earlier.v + later.v,
  };
}

export class PriceGenerator {
  /** How far the opening price of each day is from the long-term trend, as the logarithm of their ratio. */
  private readonly distances = [0];
  private readonly days = new Map<number, Bar>();
  private readonly splits = new Map<number, Bar[]>();

  constructor(
    private readonly name: string,
    private readonly behaviour: PriceBehaviour,
    private readonly market = 'crypto',
  ) {}

  /** The typical change on a day. It varies, so that calm periods alternate with volatile ones. */
  private getSwing(day: number): number {
    const week = Math.floor(day / 9);
    const usual = this.behaviour.swing * (0.45 + createSeededRandomSource(`${this.market}/mood/${week}`)() * 1.1);
    return day < marketDate.quietFrom ? usual : FROZEN_SWING_SHARE * usual;
  }

  private getDistance(day: number): number {
    const { follows = 0.7, memory = 250 } = this.behaviour;
    const pull = Math.LN2 / memory;
    for (let at = this.distances.length - 1; at < day - FIRST_DAY; at++) {
      const date = FIRST_DAY + at;
      const common = drawNormallyDistributedNumber(createSeededRandomSource(`${this.market}/${date}`));
      const own = drawNormallyDistributedNumber(createSeededRandomSource(`${this.name}/${date}`));
      const move = follows * common + Math.sqrt(1 - follows * follows) * own;
      this.distances.push((this.distances[at] ?? 0) * (1 - pull) + move * this.getSwing(date));
    }
    return this.distances[day - FIRST_DAY] ?? 0;
  }

  private getOpen(day: number): number {
    const { price, growth = 0 } = this.behaviour;
    return price * Math.exp(this.getDistance(day) + (Math.log(1 + growth) * (day - PRICE_ANCHOR_DAY)) / 365);
  }

  private getDayBar(day: number): Bar {
    const held = this.days.get(day);
    if (held) return held;
    const next = createSeededRandomSource(`${this.name}/day/${day}`);
    const [o, c] = [this.getOpen(day), this.getOpen(day + 1)];
    const swing = this.getSwing(day);
    const { turnover = 1e7 } = this.behaviour;
    const bar = {
      o,
      c,
      h: Math.max(o, c) * (1 + swing * 0.7 * next()),
      l: Math.min(o, c) / (1 + swing * 0.7 * next()),
      v: (turnover / o) * (0.4 + next() + (Math.abs(c / o - 1) / swing) * 0.5),
    };
    this.days.set(day, bar);
    return bar;
  }

  private getParts(level: number, index: number, bar: Bar, count: number): Bar[] {
    const key = index * LEVELS.length + level;
    const held = this.splits.get(key);
    if (held) return held;
    const parts = splitBar(bar, count, createSeededRandomSource(`${this.name}/${level}/${index}`));
    this.splits.set(key, parts);
    const [oldest] = this.splits.keys();
    if (this.splits.size > MAX_CACHED_SPLITS && oldest !== undefined) this.splits.delete(oldest);
    return parts;
  }

  /** The part of a candle between two moments, or null if there is none. */
  private getPartOfBar(level: number, index: number, bar: Bar, from: number, to: number): Bar | null {
    const { ms, parts: count } = LEVELS[level] ?? { ms: SECOND, parts: 1 };
    const start = index * ms;
    if (from <= start && to >= start + ms) return bar;
    const length = ms / count;
    const parts = this.getParts(level, index, bar, count);
    const end = Math.min(count, Math.ceil((to - start) / length));
    let joined: Bar | null = null;
    for (let i = Math.max(0, Math.floor((from - start) / length)); i < end; i++) {
      const part = parts[i];
      const inside = part && this.getPartOfBar(level + 1, index * count + i, part, from, to);
      if (inside) joined = joinBars(joined, inside);
    }
    return joined;
  }

  /**
   * Converts a real time to the time of the simulated market, which may have a fixed date and no weekends. The result
   * is rounded down to a second.
   */
  private toMarketSecond(time: number): number {
    const shifted = Math.max(time + marketDate.shift, FIRST_TRADING_DAY);
    return Math.floor((this.behaviour.weekdays ? skipWeekends(shifted) : shifted) / SECOND) * SECOND;
  }

  private getBarBetween(start: number, end: number): Bar {
    let joined: Bar | null = null;
    for (let day = Math.floor(start / DAY); day * DAY < end; day++) {
      const inside = this.getPartOfBar(0, day, this.getDayBar(day), start, end);
      if (inside) joined = joinBars(joined, inside);
    }
    if (joined) return joined;
    const still = this.getBarBetween(start, start + SECOND).o;
    return { o: still, h: still, l: still, c: still, v: 0 };
  }

  /** The candle from one moment to another. Before 2010 the price is constant. */
  bar(from: number, to: number): Bar {
    return this.getBarBetween(this.toMarketSecond(from), this.toMarketSecond(to));
  }

  at(time: number): number {
    const second = Math.floor(time / SECOND) * SECOND;
    return this.bar(second, second + SECOND).o;
  }
}
