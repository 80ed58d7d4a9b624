/**
 * The candles of a replay, and the time and price that it has reached. This class doesn't depend on a chart, a clock or
 * an account.
 */
import { countPointsBefore } from '../../charts/model/points';
import type { Candle } from '../../charts/model/types';
import { type ChartTimeframe, getCandleEnd } from '../../market/bars/timeframes';
import { createCandlePricePath, splitPathIntoTicks, type PathTick } from './candle-path';

/** The intended playing time of a tick, which is one of the steps in which a replayed candle moves. */
const MS_PER_TICK = 45;
/**
 * The number of prices that each candle of the lower timeframe adds to the path of a replayed candle: open, two
 * extremes and close.
 */
const PRICES_PER_LOWER_CANDLE = 4;
/**
 * The latest time that a trade in a candle can get, as a fraction of the candle's length. A trade at the close would
 * otherwise count as part of the next candle.
 */
const LAST_TIME_IN_CANDLE = 0.999;

interface FormingCandle {
  /** The candle as it looks when it is complete. */
  whole: Candle;
  /** The part of the candle that is visible so far. */
  bar: Candle;
  /**
   * The time at which the replay's price path through this candle begins: the candle's open time, or later if a part of
   * the candle was already played in another timeframe.
   */
  since: number;
  /**
   * The prices that the replay passes through until the candle's close. They begin at the candle's open or, if the
   * timeframe was changed during the candle, at the price of that moment. Empty until the first tick.
   */
  path: number[];
  /**
   * The candles of a shorter timeframe within this candle, which show how the price moved. Empty if there are none: the
   * price path is then random.
   */
  lower: readonly Candle[];
  /**
   * The candles of the shorter timeframe that the price path follows. Those that were already played in another
   * timeframe are left out.
   */
  along: readonly Candle[];
  ticks: PathTick[];
  /** The number of the candle's ticks that have been played. */
  k: number;
  /** The index in the price path of the last price that was played. */
  at: number;
}

/**
 * Called for each price that the replay reaches. `from` is the previous price. When a candle opens, `from` equals `to`,
 * because the market may have jumped since the previous candle. `t` is the time for orders that are filled at this
 * price.
 */
export type OnPriceMove = (from: number, to: number, t: number) => void;

export function copyCandle({ t, o, h, l, c, v }: Candle): Candle {
  return { t, o, h, l, c, v: v ?? null };
}

function extendRange(bar: Candle, { h, l }: Pick<Candle, 'h' | 'l'>): void {
  bar.h = Math.max(bar.h, h);
  bar.l = Math.min(bar.l, l);
}

function getShortestLength(lower: readonly Candle[], end: number): number {
  return Math.min(...lower.map(({ t }, i) => (lower[i + 1]?.t ?? end) - t));
}

/** Returns the total volume, or null if one of the candles has none. */
function getTotalVolume(candles: readonly Candle[]): number | null {
  return candles.reduce<number | null>((sum, { v }) => (sum === null || v == null ? null : sum + v), 0);
}

/**
 * Returns the time at which the replay reaches the price with this index in `path`, the list of the current candle's
 * prices. If the prices come from shorter candles, the time lies within the shorter candle that contains the price.
 * This matters because a stock exchange may be open for only seven hours of a daily candle. Random prices are spread
 * evenly over the candle.
 */
function getPathTime({ path, along, since }: FormingCandle, index: number, barEnd: number, end: number): number {
  const share = index / (path.length - 1);
  const k = Math.min(Math.floor(index / PRICES_PER_LOWER_CANDLE), along.length - 1);
  const lower = along[k];
  if (!lower || along.length < 2 || share === 1) return since + (end - since) * share;
  return Math.min(
    end,
    lower.t +
      getShortestLength(along, barEnd) *
        Math.min(1, (index - k * PRICES_PER_LOWER_CANDLE) / (PRICES_PER_LOWER_CANDLE - 1)),
  );
}

export class ReplayCandles {
  /** The candle that is being played, or null between two candles. */
  anim: FormingCandle | null = null;
  /**
   * The open time of the latest candle that the replay has reached. It stays the same when the user switches to a
   * longer timeframe, whose current candle began earlier.
   */
  t: number;
  /** The exact time that the replay has reached. */
  moment: number;
  price: number;

  /**
   * `idx` is the index of the last finished candle. `readAt` is when the newest candles were loaded. If the newest
   * candle was incomplete at that time, the replay treats `readAt` as its end.
   */
  constructor(
    public all: Candle[],
    public idx: number,
    public tf: ChartTimeframe,
    public readAt: number,
  ) {
    this.t = all[idx]?.t ?? 0;
    this.moment = getCandleEnd(this.t, tf);
    this.price = all[idx]?.c ?? 0;
  }

  /** The candle that is in progress or comes next. Undefined after the last loaded candle. */
  get next(): Candle | undefined {
    return this.all[this.idx + 1];
  }

  shown(): Candle[] {
    return [...this.all.slice(0, this.idx + 1), ...(this.anim ? [this.anim.bar] : [])].map(copyCandle);
  }

  /** Adds those of the given candles that are older than the first loaded one. */
  addOlder(bars: readonly Candle[]): void {
    const older = bars.slice(0, countPointsBefore(bars, this.all[0]?.t ?? 0));
    this.all = [...older.map(copyCandle), ...this.all];
    this.idx += older.length;
  }

  /**
   * Adds newer candles. The last known candle may have been incomplete, so it is replaced, unless the replay has
   * already reached it.
   */
  addNewer(bars: readonly Candle[], readAt: number): void {
    const last = this.all.at(-1)?.t ?? 0;
    const isPlayed = this.idx + (this.anim ? 1 : 0) >= this.all.length - 1;
    const updatedLast = isPlayed ? undefined : bars.find(({ t }) => t === last);
    const newer = bars.filter(({ t }) => t > last);
    if (!updatedLast && newer.length === 0) return;
    if (updatedLast) this.all.pop();
    this.all.push(...[updatedLast ?? [], newer].flat().map(copyCandle));
    this.readAt = readAt;
  }

  /**
   * Starts playing a candle. The market may have jumped since the previous candle's close, so `onPriceMove` gets only
   * the new open and no prices between.
   */
  open(whole: Candle, onPriceMove: OnPriceMove): void {
    const { t, o, v } = whole;
    this.anim = {
      whole,
      bar: { t, o, h: o, l: o, c: o, v: v == null ? null : 0 },
      since: t,
      path: [],
      lower: [],
      along: [],
      ticks: [],
      k: 0,
      at: 0,
    };
    this.t = Math.max(this.t, t);
    this.moment = Math.max(this.moment, t);
    this.price = o;
    onPriceMove(o, o, t);
  }

  /**
   * Returns the path for the rest of a candle that was partly played in another timeframe: to its close, through the
   * highs and lows that are still to come.
   */
  private createRemainingPath({ whole, bar, since }: FormingCandle, lower: readonly Candle[] | null): number[] {
    const rest = { t: since, o: bar.c, c: whole.c, h: Math.max(bar.c, whole.c), l: Math.min(bar.c, whole.c) };
    const played = countPointsBefore(lower ?? [], since);
    const laterCandles = lower?.slice(played);
    for (const candle of lower?.slice(0, Math.max(0, played - 1)) ?? []) extendRange(bar, candle);
    for (const candle of laterCandles ?? [])
      extendRange(rest, { h: Math.min(candle.h, whole.h), l: Math.max(candle.l, whole.l) });
    if (!lower) extendRange(rest, { h: whole.h > bar.h ? whole.h : rest.h, l: whole.l < bar.l ? whole.l : rest.l });
    return createCandlePricePath(rest, laterCandles);
  }

  /**
   * Continues the replay to the close of the current candle of the lower timeframe, from which the chart's candle is
   * built. If the replay stopped earlier and the user switched to a shorter timeframe, the chart could reveal later
   * prices.
   */
  finishLowerCandle(onPriceMove: OnPriceMove): void {
    const { anim: formingCandle } = this;
    if (!formingCandle || formingCandle.at === 0 || formingCandle.along.length < 2) return;
    this.advanceTo(
      formingCandle,
      Math.min(
        formingCandle.path.length - 1,
        formingCandle.at + PRICES_PER_LOWER_CANDLE - 1 - (formingCandle.at % PRICES_PER_LOWER_CANDLE),
      ),
      onPriceMove,
    );
  }

  /**
   * Advances the current candle by one tick, which can contain several price moves. `onPriceMove` is called for each of
   * them. A slower replay (a larger `msPerBar`) divides the candle into more ticks, but the prices and their times stay
   * the same.
   */
  advance(lowerCandles: readonly Candle[] | null, msPerBar: number, onPriceMove: OnPriceMove): void {
    const { anim: formingCandle } = this;
    if (!formingCandle) return;
    const { whole, since } = formingCandle;
    if (formingCandle.path.length === 0) {
      formingCandle.path =
        since > whole.t
          ? this.createRemainingPath(formingCandle, lowerCandles)
          : createCandlePricePath(whole, lowerCandles);
      formingCandle.lower = lowerCandles ?? [];
      formingCandle.along = formingCandle.lower.slice(countPointsBefore(formingCandle.lower, since));
      formingCandle.ticks = splitPathIntoTicks(formingCandle.path, Math.max(2, Math.round(msPerBar / MS_PER_TICK)));
    }
    this.advanceTo(formingCandle, formingCandle.ticks[formingCandle.k++]?.last ?? 0, onPriceMove);
  }

  private advanceTo(formingCandle: FormingCandle, last: number, onPriceMove: OnPriceMove): void {
    const { whole, bar, since } = formingCandle;
    const barEnd = getCandleEnd(whole.t, this.tf);
    const end = Math.max(since, Math.min(barEnd, this.readAt));
    for (let index = formingCandle.at + 1; index <= last; index++) {
      const [from, to] = [this.price, formingCandle.path[index] ?? this.price];
      const elapsed = Math.round(getPathTime(formingCandle, index, barEnd, end)) - since;
      this.moment = Math.max(this.moment, since + elapsed);
      this.price = bar.c = to;
      extendRange(bar, { h: to, l: to });
      onPriceMove(from, to, since + Math.min(elapsed, Math.floor((end - since) * LAST_TIME_IN_CANDLE)));
    }
    formingCandle.at = Math.max(formingCandle.at, last);
    // The volume includes only finished candles of the lower timeframe. Otherwise it would reveal how much is traded in
    // the rest of the candle.
    const length = getShortestLength(formingCandle.lower, barEnd);
    const ended = formingCandle.lower.filter(({ t }) => t + length <= this.moment);
    bar.v = formingCandle.lower.length > 0 ? getTotalVolume(ended) : null;
    if (formingCandle.at < formingCandle.path.length - 1) return;
    this.idx++;
    this.anim = null;
  }

  /**
   * Switches to the candles of another timeframe or exchange and keeps the replay's time and price. Returns false and
   * changes nothing if the new candles don't reach back to this time.
   */
  switchTimeframe(bars: readonly Candle[], tf: ChartTimeframe, readAt: number): boolean {
    const { moment, price } = this;
    const startedCount = countPointsBefore(bars, moment);
    const latest = bars[startedCount - 1];
    if (!latest) return false;
    const shownCandles = this.shown();
    const seenTf = this.tf;
    const ended = getCandleEnd(latest.t, tf) <= moment;
    Object.assign(this, { all: bars.map(copyCandle), idx: startedCount - (ended ? 1 : 2), tf, readAt, anim: null });
    this.t = Math.max(this.t, latest.t);
    if (ended) return true;

    const { t, o } = latest;
    const finishedCandles = shownCandles.filter(
      (candle) => candle.t >= t && getCandleEnd(candle.t, seenTf) <= getCandleEnd(t, tf),
    );
    const bar = {
      t,
      o,
      h: Math.max(o, price),
      l: Math.min(o, price),
      c: price,
      v: finishedCandles.length > 0 ? getTotalVolume(finishedCandles) : null,
    };
    for (const candle of finishedCandles) extendRange(bar, candle);
    this.anim = {
      whole: copyCandle(latest),
      bar,
      since: moment,
      path: [],
      lower: [],
      along: [],
      ticks: [],
      k: 0,
      at: 0,
    };
    return true;
  }
}
