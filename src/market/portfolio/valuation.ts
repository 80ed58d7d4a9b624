/**
 * The portfolio's value at any moment: its cash, its coins at their candles, and an anchor. Market
 * prices don't explain the whole value of a closed day (fees, rounding, the hour of a report), so each
 * day's candles start from the value at which the day before ended and glide to the day's own.
 */
import { getHeldFiatCode } from '../../diary/document/asset-currency';
import type { IntradayHoldings } from '../../diary/ledger/ledger';
import type { FlowWithOwnRates } from '../../diary/ledger/operation-rates';
import type { Amounts, Asset, Day, DayView, LiveView, PriceTable } from '../../diary/types';
import { findFirstRowIndex, type StoredRow } from '../bars/candle-rows';
import type { MarketKey } from '../types';
import { dayEndMs, isoDate, dayStartMs, addDays } from '../../foundation/time/days';
import { sum } from '../../foundation/lists';
import { clamp } from '../../foundation/helpers';

/** What a valuation reads of the diary; the engine is one. */
export interface HeldDiary {
  asset(id: string): Asset | null | undefined;
  mk(asset: Asset): MarketKey | null;
  qtyNow(): Amounts;
  qtyForDay(day: Day): Amounts | null;
  firstAssetDay(): Day | null;
  intraday(day: Day): IntradayHoldings[] | null;
  view(day: Day): DayView | null;
  lastClosed(): DayView | null;
  lastPrice(id: string): number | null | undefined;
  /** Dollars for a unit on a day. */
  worthOn(id: string, day: Day): number;
}

/** The market at the moment of the valuation. */
export interface MarketMoment {
  now: number;
  live: LiveView | null;
  prices: PriceTable;
  /** Where a market's hours stand at the end of a day. */
  lastOf(key: MarketKey, day: Day): number | null;
}

/** A candle of the portfolio, in dollars until it is converted. */
export interface PortfolioCandle {
  t: number;
  /** When what it is made of begins, where that is later. */
  from?: number;
  o: number;
  h: number;
  l: number;
  c: number;
  /** Its local day. */
  d: Day;
  /** The money that came from outside since the candle before. It is no income, so the candle opens with it. */
  flow?: number;
  /** What of it has rates of its own, and of that what came after the first of joined candles: their open counts it in dollars. */
  own?: FlowWithOwnRates[];
  late?: FlowWithOwnRates[];
  /** The day's income, on day candles. */
  b?: number | null;
  /** It contains this moment. */
  live?: true;
}

/** `partial`: a price was missing; ask again. */
export type PortfolioCandles = PortfolioCandle[] & { partial?: true };

interface Holdings {
  /** Dollars, with everything that no exchange prices. */
  cash: number;
  /** How much more the money among it was worth when the day began: from then on it glides with its rate. */
  fell: number;
  coins: { id: string; key: MarketKey; units: number }[];
}

interface Course {
  /** Null before the diary knows when its operations happened. */
  steps: (Omit<IntradayHoldings, 'q'> & { held: Holdings })[] | null;
  day: Holdings;
  startAnchor: number | null;
  endAnchor: number;
  midnight: number;
  span: number;
}

/** Whether something was held earlier on that day: then a portfolio that is empty now ends it at nothing, or at its debt. */
function wasHeld({ steps }: Course, end: number): boolean {
  return steps?.some(({ t, held }) => t < end && (held.coins.length > 0 || held.cash > 0)) ?? false;
}

/** One market's rows with the place that the grid has reached. */
class Cursor {
  private next: number;
  /** The last close before the place reached; before the first candle, its open. */
  price: number | null;

  constructor(
    private readonly rows: readonly StoredRow[],
    from: number,
  ) {
    this.next = findFirstRowIndex(rows, from);
    this.price = rows[this.next - 1]?.[4] ?? rows[0]?.[1] ?? null;
  }

  at(t: number): StoredRow | null {
    let row = this.rows[this.next];
    while (row && row[0] < t) {
      this.price = row[4];
      row = this.rows[++this.next];
    }
    return row?.[0] === t ? row : null;
  }
}

export class PortfolioValuation {
  private readonly today: Day;
  private readonly courses = new Map<Day, Course>();

  constructor(
    private readonly diary: HeldDiary,
    private readonly market: MarketMoment,
  ) {
    this.today = isoDate(new Date(market.now));
  }

  /**
   * Before its first close an asset counts as in the total: else the candle would open without it and end with it. One that has gone
   * without any is worth what was paid.
   */
  private lastPrice(id: string): number {
    return this.diary.lastPrice(id) || this.market.live?.a[id]?.p || this.diary.worthOn(id, this.today);
  }

  /** What assets without candles count on a day. Each is asked for once, however often the holdings change that day. */
  private fixedPrices(day: Day): (id: string) => number {
    const known = new Map<string, number>();
    return (id) => {
      let price = known.get(id);
      if (price === undefined) {
        const live = day >= this.today ? this.market.prices[id]?.p : 0;
        known.set(id, (price = live || this.diary.worthOn(id, day)));
      }
      return price;
    };
  }

  private split(units: Readonly<Amounts>, day: Day, fixedPrice: (id: string) => number): Holdings {
    const held: Holdings = { cash: 0, fell: 0, coins: [] };
    for (const id in units) {
      const quantity = units[id];
      const asset = quantity ? this.diary.asset(id) : null;
      if (!quantity || !asset) continue;
      const key = asset.kind === 'cash' ? null : this.diary.mk(asset);
      if (key) held.coins.push({ id, key, units: quantity });
      else held.cash += quantity * (asset.kind === 'cash' ? 1 : fixedPrice(id));
      const before = getHeldFiatCode(asset) && this.diary.worthOn(id, addDays(day, -1));
      if (before) held.fell += quantity * (before - fixedPrice(id));
    }
    return held;
  }

  private heldOn(day: Day): Amounts {
    if (day >= this.today) return this.diary.qtyNow();
    const known = this.diary.qtyForDay(day);
    if (known) return known;
    const first = this.diary.firstAssetDay();
    return (first ? this.diary.qtyForDay(first) : null) ?? {};
  }

  /** What the day's candles come to at its end; null when a market has none. */
  private worth(cash: number, { coins }: Holdings, day: Day): number | null {
    let sum = cash;
    for (const { key, units } of coins) {
      const close = this.market.lastOf(key, day);
      if (close === null) return null;
      sum += units * close;
    }
    return sum;
  }

  private endAnchor(day: Day, held: Holdings): number {
    const past = day < this.today;
    const view = past ? this.diary.view(day) : (this.market.live ?? this.diary.lastClosed());
    if (!view) return 0;
    const worth = past ? this.worth(held.cash, held, day) : null;
    return view.usd - (worth ?? view.assetSum ?? view.usd);
  }

  /** Continues the value at which the day before closed; null when that isn't known. */
  private startAnchor(day: Day, atStart: Holdings | null, held: Holdings): number | null {
    const past = day < this.today;
    const view = past ? this.diary.view(day) : this.market.live;
    const before = past ? this.diary.view(addDays(day, -1)) : this.diary.lastClosed();
    if (!view || !before || before.d >= day) return null;
    const start = atStart ?? held;
    const worth = this.worth(start.cash + start.fell, start, before.d);
    if (worth === null) return null;
    // Without known moments the day's holdings include its money from the start.
    return before.usd + (atStart ? 0 : view.flow || 0) - worth;
  }

  private course(day: Day): Course {
    const known = this.courses.get(day);
    if (known) return known;
    const prices = this.fixedPrices(day);
    const steps =
      this.diary.intraday(day)?.map(({ q, ...step }) => ({ ...step, held: this.split(q, day, prices) })) ?? null;
    const held = steps?.at(-1)?.held ?? this.split(this.heldOn(day), day, prices);
    const midnight = dayStartMs(day);
    const course: Course = {
      steps,
      day: held,
      startAnchor: this.startAnchor(day, steps?.[0]?.held ?? null, held),
      endAnchor: this.endAnchor(day, held),
      midnight,
      // When the clocks change, a day has an hour less or more.
      span: day < this.today ? dayEndMs(day) - midnight : Math.max(1, this.market.now - midnight),
    };
    this.courses.set(day, course);
    return course;
  }

  private anchor({ startAnchor, endAnchor, midnight, span }: Course, { fell }: Holdings, t: number): number {
    if (startAnchor === null) return endAnchor;
    return endAnchor + (startAnchor + fell - endAnchor) * (1 - clamp((t - midnight) / span, 0, 1));
  }

  /** The money that came between two moments of a day; without known moments it is there from the start. */
  private flows({ steps }: Course, day: Day, since: number, end: number): Pick<IntradayHoldings, 'flow' | 'own'>[] {
    if (steps) return steps.filter(({ t, flow }) => flow && t >= since && t < end);
    return since === -Infinity ? [{ flow: this.diary.view(day)?.flow ?? 0 }] : [];
  }

  /**
   * Candles from `from` (on the grid) up to `to`, one every `step` ms, from each market's rows. At a midnight within a step
   * one ends and another begins.
   */
  build(rows: ReadonlyMap<MarketKey, readonly StoredRow[]>, from: number, to: number, step: number): PortfolioCandle[] {
    const { now } = this.market;
    const cursors = new Map([...rows].map(([key, list]) => [key, new Cursor(list, from)]));
    const candles: PortfolioCandle[] = [];
    let day = '';
    let dayEnd = -Infinity;
    let came: Pick<IntradayHoldings, 'flow' | 'own'>[] = [];
    for (let t = from, next: number; t < to && t <= now; t = next) {
      if (t >= dayEnd) {
        day = isoDate(new Date(t));
        dayEnd = dayEndMs(day);
      }
      const course = this.course(day);
      next = Math.min(t - (t % step) + step, dayEnd);
      const end = Math.min(next, now);
      const held = course.steps?.findLast((one) => one.t < end)?.held ?? course.day;
      const isFlat = held.coins.length === 0 && (held.cash > 0 || wasHeld(course, end));
      const candle = this.valueAt(held, cursors, t, isFlat);
      came.push(...this.flows(course, day, t <= course.midnight ? -Infinity : t, end));
      if (!candle) continue;
      const anchor = this.anchor(course, held, end);
      const { o, h, l, c } = candle;
      const flow = sum(came, (one) => one.flow);
      const own = came.flatMap((one) => one.own ?? []);
      candles.push({
        t,
        o: o + anchor,
        h: Math.max(h, o, c) + anchor,
        l: Math.min(l, o, c) + anchor,
        c: c + anchor,
        d: day,
        ...(flow && { flow }),
        ...(own.length > 0 && { own }),
      });
      came = [];
    }
    return candles;
  }

  /** Null at a time without any candle, unless the value is flat: that of cash alone. */
  private valueAt(
    { cash, coins }: Holdings,
    cursors: ReadonlyMap<MarketKey, Cursor>,
    t: number,
    isFlat: boolean,
  ): { o: number; h: number; l: number; c: number } | null {
    const sum = { o: cash, h: cash, l: cash, c: cash };
    let traded = isFlat;
    for (const { id, key, units } of coins) {
      const cursor = cursors.get(key);
      const row = cursor?.at(t);
      const price = row ? 0 : (cursor?.price ?? this.lastPrice(id));
      if (row) traded = true;
      sum.o += units * (row?.[1] ?? price);
      sum.h += units * (row?.[2] ?? price);
      sum.l += units * (row?.[3] ?? price);
      sum.c += units * (row?.[4] ?? price);
    }
    return traded ? sum : null;
  }
}
