/** History and the place in it that a replay has come to. It knows no chart, clock or account. */
import { countPointsBefore } from '../../charts/model/points';
import type { Candle } from '../../charts/model/types';
import { type ChartTimeframe, getCandleEnd } from '../../market/bars/timeframes';
import { barPath, barTicks, type PathTick } from './bar-path';

/** Of play time. */
const TICK_MS = 45;
/** Prices of a path for each lower candle: from its open over both extremes to its close. */
const CORNERS = 4;
/** What happens at a bar's close still belongs to that bar. */
const WITHIN_BAR = 0.999;

interface Forming {
  /** As it will end, and as far as it has come. */
  whole: Candle;
  bar: Candle;
  /** Its path begins then: at its open, or later when another timeframe had played a part of it. */
  since: number;
  /** Empty until it first moves. */
  path: number[];
  /** The lower candles of the whole bar, and those that the path runs along; none for one that is made up. */
  lower: readonly Candle[];
  along: readonly Candle[];
  ticks: PathTick[];
  /** How many of the ticks are done, and the last price of the path that is. */
  k: number;
  at: number;
}

/** The price has gone from one to the other; `t` is a time for what that filled. */
export type OnPriceMove = (from: number, to: number, t: number) => void;

export function copyBar({ t, o, h, l, c, v }: Candle): Candle {
  return { t, o, h, l, c, v: v ?? null };
}

function widen(bar: Candle, { h, l }: Pick<Candle, 'h' | 'l'>): void {
  bar.h = Math.max(bar.h, h);
  bar.l = Math.min(bar.l, l);
}

function lengthOfOne(lower: readonly Candle[], end: number): number {
  return Math.min(...lower.map(({ t }, i) => (lower[i + 1]?.t ?? end) - t));
}

/** Null where one of them has none. */
function volumeOf(candles: readonly Candle[]): number | null {
  return candles.reduce<number | null>((sum, { v }) => (sum === null || v == null ? null : sum + v), 0);
}

/**
 * When a path has come to its price `index`. Along lower candles it goes by their times, for an exchange may trade only
 * seven hours of a day: a shorter timeframe would else play again what was just seen.
 */
function timeAt({ path, along, since }: Forming, index: number, barEnd: number, end: number): number {
  const share = index / (path.length - 1);
  const k = Math.min(Math.floor(index / CORNERS), along.length - 1);
  const lower = along[k];
  if (!lower || along.length < 2 || share === 1) return since + (end - since) * share;
  return Math.min(end, lower.t + lengthOfOne(along, barEnd) * Math.min(1, (index - k * CORNERS) / (CORNERS - 1)));
}

export class ReplayTape {
  anim: Forming | null = null;
  /** When the last bar shown opened; a longer timeframe doesn't set it back. */
  t: number;
  /** All that happened before it is shown, and nothing after. */
  moment: number;
  price: number;

  /** `idx`: the last finished bar. `readAt`: when the last of them came; the one that was running then ends there. */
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

  /** The bar that is forming or comes next. */
  get next(): Candle | undefined {
    return this.all[this.idx + 1];
  }

  shown(): Candle[] {
    return [...this.all.slice(0, this.idx + 1), ...(this.anim ? [this.anim.bar] : [])].map(copyBar);
  }

  /** Takes those that lie before its first bar. */
  addOlder(bars: readonly Candle[]): void {
    const older = bars.slice(0, countPointsBefore(bars, this.all[0]?.t ?? 0));
    this.all = [...older.map(copyBar), ...this.all];
    this.idx += older.length;
  }

  /** The last one may have been running when it came: it is taken anew, unless it is being played or was. */
  addNewer(bars: readonly Candle[], readAt: number): void {
    const last = this.all.at(-1)?.t ?? 0;
    const isPlayed = this.idx + (this.anim ? 1 : 0) >= this.all.length - 1;
    const again = isPlayed ? undefined : bars.find(({ t }) => t === last);
    const newer = bars.filter(({ t }) => t > last);
    if (!again && newer.length === 0) return;
    if (again) this.all.pop();
    this.all.push(...[again ?? [], newer].flat().map(copyBar));
    this.readAt = readAt;
  }

  /** A market may have jumped since the last close: the open is a move of its own, without a way there. */
  open(whole: Candle, move: OnPriceMove): void {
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
    move(o, o, t);
  }

  /** What is left of a bar that was partly played: to its close, by the extremes that are still to come. */
  private restOf({ whole, bar, since }: Forming, lower: readonly Candle[] | null): number[] {
    const rest = { t: since, o: bar.c, c: whole.c, h: Math.max(bar.c, whole.c), l: Math.min(bar.c, whole.c) };
    const played = countPointsBefore(lower ?? [], since);
    const ahead = lower?.slice(played);
    for (const one of lower?.slice(0, Math.max(0, played - 1)) ?? []) widen(bar, one);
    for (const one of ahead ?? []) widen(rest, { h: Math.min(one.h, whole.h), l: Math.max(one.l, whole.l) });
    if (!lower) widen(rest, { h: whole.h > bar.h ? whole.h : rest.h, l: whole.l < bar.l ? whole.l : rest.l });
    return barPath(rest, ahead);
  }

  /**
   * Goes on to the close of the lower candle that runs. Only there do all timeframes have this price at this moment:
   * whoever stopped at an extreme and turned to minutes would see where the price goes back to.
   */
  rest(move: OnPriceMove): void {
    const { anim } = this;
    if (!anim || anim.at === 0 || anim.along.length < 2) return;
    this.follow(anim, Math.min(anim.path.length - 1, anim.at + CORNERS - 1 - (anim.at % CORNERS)), move);
  }

  /**
   * One tick of the forming bar. The speed only cuts the path into ticks: every price of it
   * is told, and at the same time of the history.
   */
  advance(lower: readonly Candle[] | null, speed: number, move: OnPriceMove): void {
    const { anim } = this;
    if (!anim) return;
    const { whole, since } = anim;
    if (anim.path.length === 0) {
      anim.path = since > whole.t ? this.restOf(anim, lower) : barPath(whole, lower);
      anim.lower = lower ?? [];
      anim.along = anim.lower.slice(countPointsBefore(anim.lower, since));
      anim.ticks = barTicks(anim.path, Math.max(2, Math.round(speed / TICK_MS)));
    }
    this.follow(anim, anim.ticks[anim.k++]?.last ?? 0, move);
  }

  private follow(anim: Forming, last: number, move: OnPriceMove): void {
    const { whole, bar, since } = anim;
    const barEnd = getCandleEnd(whole.t, this.tf);
    const end = Math.max(since, Math.min(barEnd, this.readAt));
    for (let index = anim.at + 1; index <= last; index++) {
      const [from, to] = [this.price, anim.path[index] ?? this.price];
      const elapsed = Math.round(timeAt(anim, index, barEnd, end)) - since;
      this.moment = Math.max(this.moment, since + elapsed);
      this.price = bar.c = to;
      widen(bar, { h: to, l: to });
      move(from, to, since + Math.min(elapsed, Math.floor((end - since) * WITHIN_BAR)));
    }
    anim.at = Math.max(anim.at, last);
    // Only of lower candles that have ended: a share of what is still to come would tell how busy that will be.
    const length = lengthOfOne(anim.lower, barEnd);
    const ended = anim.lower.filter(({ t }) => t + length <= this.moment);
    bar.v = anim.lower.length > 0 ? volumeOf(ended) : null;
    if (anim.at < anim.path.length - 1) return;
    this.idx++;
    this.anim = null;
  }

  /** The same moment and price among other candles; false, and nothing changes, when they don't reach back to it. */
  switchTimeframe(bars: readonly Candle[], tf: ChartTimeframe, readAt: number): boolean {
    const { moment, price } = this;
    const begun = countPointsBefore(bars, moment);
    const latest = bars[begun - 1];
    if (!latest) return false;
    const seen = this.shown();
    const seenTf = this.tf;
    const ended = getCandleEnd(latest.t, tf) <= moment;
    Object.assign(this, { all: bars.map(copyBar), idx: begun - (ended ? 1 : 2), tf, readAt, anim: null });
    this.t = Math.max(this.t, latest.t);
    if (ended) return true;

    const { t, o } = latest;
    const inside = seen.filter((one) => one.t >= t && getCandleEnd(one.t, seenTf) <= getCandleEnd(t, tf));
    const bar = {
      t,
      o,
      h: Math.max(o, price),
      l: Math.min(o, price),
      c: price,
      v: inside.length > 0 ? volumeOf(inside) : null,
    };
    for (const one of inside) widen(bar, one);
    this.anim = { whole: copyBar(latest), bar, since: moment, path: [], lower: [], along: [], ticks: [], k: 0, at: 0 };
    return true;
  }
}
