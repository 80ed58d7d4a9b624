/**
 * Calculates the portfolio's value at any moment: its cash, its coins at market prices, and a correction. Market prices
 * alone can differ from the value of a closed day, because of fees, rounding or the time of an imported report. With
 * the correction, each day's candles start at the previous day's closing value and end at the day's own.
 */
import { getNonDollarFiatCurrency } from '../../diary/document/asset-currency';
import type { IntradayHoldings } from '../../diary/ledger/ledger';
import type { FlowWithOperationRates } from '../../diary/ledger/operation-rates';
import type { Amounts, Asset, Day, DayView, LiveView, PriceTable } from '../../diary/types';
import { findFirstRowIndexFrom, type StoredCandleRow } from '../bars/candle-rows';
import type { MarketKey } from '../types';
import { getEndOfDay, formatIsoDay, getStartOfDay, addDays } from '../../foundation/time/days';
import { sum } from '../../foundation/lists';
import { clamp } from '../../foundation/helpers';

/** The functions of the diary that a valuation needs. The module `engine` provides them. */
export interface ValuationDiary {
  asset(id: string): Asset | null | undefined;
  mk(asset: Asset): MarketKey | null;
  qtyNow(): Amounts;
  qtyForDay(day: Day): Amounts | null;
  firstAssetDay(): Day | null;
  intraday(day: Day): IntradayHoldings[] | null;
  view(day: Day): DayView | null;
  lastClosed(): DayView | null;
  lastPrice(id: string): number | null | undefined;
  /** Returns the price of one unit of an asset on a day, in dollars; 0 if no price is known. */
  worthOn(id: string, day: Day): number;
}

/** The market prices at the moment of the valuation. */
export interface MarketState {
  now: number;
  live: LiveView | null;
  prices: PriceTable;
  /**
   * Returns a market's last price at the end of a day, which may come from an earlier day. Null if no price is known.
   */
  lastOf(key: MarketKey, day: Day): number | null;
}

/** A candle of the portfolio's value. It is in dollars until it is converted. */
export interface PortfolioCandle {
  t: number;
  /** When the candle's data begin, if that is later than `t`. */
  from?: number;
  o: number;
  h: number;
  l: number;
  c: number;
  /** The day in the device's time zone. */
  d: Day;
  /**
   * The money that was deposited since the previous candle, less the money that was withdrawn. It isn't income, so the
   * candle's open already includes it.
   */
  flow?: number;
  /**
   * The deposits and withdrawals in `flow` whose operations have their own exchange rates. Those that are listed in
   * `late` aren't included.
   */
  own?: FlowWithOperationRates[];
  /**
   * Only for a candle that was combined from several: the deposits and withdrawals with their own exchange rates from
   * all of these candles except the first. The combined open includes them in dollars, so a conversion to another
   * currency corrects the open by these rates.
   */
  late?: FlowWithOperationRates[];
  /** The day's income, or null if it isn't known. Only daily candles have this field. */
  b?: number | null;
  /** Whether the candle contains the current moment. */
  live?: true;
}

/**
 * Candles of the portfolio's value. `partial` is set if an asset's price was missing, so the candles should be
 * requested again later.
 */
export type PortfolioCandles = PortfolioCandle[] & { partial?: true };

interface Holdings {
  /** The dollar value of cash and of all assets that aren't traded at a crypto exchange. */
  cash: number;
  /**
   * How much the dollar value of the held currencies other than the dollar has fallen since the day began. The
   * portfolio's candles treat this fall as steady over the day.
   */
  currencyLoss: number;
  coins: { id: string; key: MarketKey; units: number }[];
}

interface DayValuation {
  /**
   * The holdings before the day's first operation and after each one. Null if only the holdings of the whole day are
   * known.
   */
  steps: (Omit<IntradayHoldings, 'q'> & { held: Holdings })[] | null;
  day: Holdings;
  startCorrection: number | null;
  endCorrection: number;
  midnight: number;
  span: number;
}

/**
 * Whether something was held on this day before the moment `end`. In this case a portfolio that is empty at `end` still
 * gets candles, with a value of zero or of its debt.
 */
function wasHeld({ steps }: DayValuation, end: number): boolean {
  return steps?.some(({ t, held }) => t < end && (held.coins.length > 0 || held.cash > 0)) ?? false;
}

/** Reads a market's candles from oldest to newest. Where a candle is missing, `price` is the last known price. */
class RowCursor {
  private next: number;
  /**
   * The last known price: the close of the latest candle before the cursor's position, or the first candle's open if
   * there is no earlier candle. Null if the market has no candles.
   */
  price: number | null;

  constructor(
    private readonly rows: readonly StoredCandleRow[],
    from: number,
  ) {
    this.next = findFirstRowIndexFrom(rows, from);
    this.price = rows[this.next - 1]?.[4] ?? rows[0]?.[1] ?? null;
  }

  getRowAt(t: number): StoredCandleRow | null {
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
  private readonly days = new Map<Day, DayValuation>();

  constructor(
    private readonly diary: ValuationDiary,
    private readonly market: MarketState,
  ) {
    this.today = formatIsoDay(new Date(market.now));
  }

  /**
   * Returns the price of a coin for which there are no candles: its newest closing price in the diary, or else the live
   * price, or else the price that was paid. Without a price, the coin's value would be missing from the candle.
   */
  private getPriceWithoutCandles(id: string): number {
    return this.diary.lastPrice(id) || this.market.live?.a[id]?.p || this.diary.worthOn(id, this.today);
  }

  /**
   * Returns a function that gives the price on `day` of an asset that isn't traded at a crypto exchange. Each price is
   * calculated only once, however often the holdings change on that day.
   */
  private createFixedPriceLookup(day: Day): (id: string) => number {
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

  private splitHoldings(units: Readonly<Amounts>, day: Day, fixedPrice: (id: string) => number): Holdings {
    const held: Holdings = { cash: 0, currencyLoss: 0, coins: [] };
    for (const id in units) {
      const quantity = units[id];
      const asset = quantity ? this.diary.asset(id) : null;
      if (!quantity || !asset) continue;
      const key = asset.kind === 'cash' ? null : this.diary.mk(asset);
      if (key) held.coins.push({ id, key, units: quantity });
      else held.cash += quantity * (asset.kind === 'cash' ? 1 : fixedPrice(id));
      const before = getNonDollarFiatCurrency(asset) && this.diary.worthOn(id, addDays(day, -1));
      if (before) held.currencyLoss += quantity * (before - fixedPrice(id));
    }
    return held;
  }

  private getQuantitiesOn(day: Day): Amounts {
    if (day >= this.today) return this.diary.qtyNow();
    const known = this.diary.qtyForDay(day);
    if (known) return known;
    const first = this.diary.firstAssetDay();
    return (first ? this.diary.qtyForDay(first) : null) ?? {};
  }

  /** Returns the value of holdings at the last market prices of a day; null when a market has no price. */
  private calculateMarketValue(cash: number, { coins }: Holdings, day: Day): number | null {
    let sum = cash;
    for (const { key, units } of coins) {
      const close = this.market.lastOf(key, day);
      if (close === null) return null;
      sum += units * close;
    }
    return sum;
  }

  private calculateEndCorrection(day: Day, held: Holdings): number {
    const past = day < this.today;
    const view = past ? this.diary.view(day) : (this.market.live ?? this.diary.lastClosed());
    if (!view) return 0;
    const marketValue = past ? this.calculateMarketValue(held.cash, held, day) : null;
    return view.usd - (marketValue ?? view.assetSum ?? view.usd);
  }

  /**
   * Returns the dollars to add to the market value at the start of the day, so that the candles continue from the
   * previous day's closing value. Null if that value or a market price is missing.
   */
  private calculateStartCorrection(day: Day, atStart: Holdings | null, held: Holdings): number | null {
    const past = day < this.today;
    const view = past ? this.diary.view(day) : this.market.live;
    const before = past ? this.diary.view(addDays(day, -1)) : this.diary.lastClosed();
    if (!view || !before || before.d >= day) return null;
    const start = atStart ?? held;
    const marketValue = this.calculateMarketValue(start.cash + start.currencyLoss, start, before.d);
    if (marketValue === null) return null;
    // When the times of operations aren't known, the day's holdings include its deposits from the start. So the
    // deposits are added to the previous day's value.
    return before.usd + (atStart ? 0 : view.flow || 0) - marketValue;
  }

  private getDayValuation(day: Day): DayValuation {
    const known = this.days.get(day);
    if (known) return known;
    const prices = this.createFixedPriceLookup(day);
    const steps =
      this.diary.intraday(day)?.map(({ q, ...step }) => ({ ...step, held: this.splitHoldings(q, day, prices) })) ??
      null;
    const held = steps?.at(-1)?.held ?? this.splitHoldings(this.getQuantitiesOn(day), day, prices);
    const midnight = getStartOfDay(day);
    const course: DayValuation = {
      steps,
      day: held,
      startCorrection: this.calculateStartCorrection(day, steps?.[0]?.held ?? null, held),
      endCorrection: this.calculateEndCorrection(day, held),
      midnight,
      // A day has 23 or 25 hours when daylight saving time begins or ends.
      span: day < this.today ? getEndOfDay(day) - midnight : Math.max(1, this.market.now - midnight),
    };
    this.days.set(day, course);
    return course;
  }

  private getCorrection(
    { startCorrection: startAnchor, endCorrection: endAnchor, midnight, span }: DayValuation,
    { currencyLoss: fell }: Holdings,
    t: number,
  ): number {
    if (startAnchor === null) return endAnchor;
    return endAnchor + (startAnchor + fell - endAnchor) * (1 - clamp((t - midnight) / span, 0, 1));
  }

  /**
   * Returns the deposits and withdrawals between two moments of a day. For the day's first candle, `since` is
   * -Infinity. If the times of the operations aren't known, this candle gets all of them.
   */
  private listFlows(
    { steps }: DayValuation,
    day: Day,
    since: number,
    end: number,
  ): Pick<IntradayHoldings, 'flow' | 'own'>[] {
    if (steps) return steps.filter(({ t, flow }) => flow && t >= since && t < end);
    return since === -Infinity ? [{ flow: this.diary.view(day)?.flow ?? 0 }] : [];
  }

  /**
   * Builds candles of `step` milliseconds from each market's rows. `from` must be the start of a candle. A candle that
   * contains midnight is split in two.
   */
  buildCandles(
    rows: ReadonlyMap<MarketKey, readonly StoredCandleRow[]>,
    from: number,
    to: number,
    step: number,
  ): PortfolioCandle[] {
    const { now } = this.market;
    const cursors = new Map([...rows].map(([key, list]) => [key, new RowCursor(list, from)]));
    const candles: PortfolioCandle[] = [];
    let day = '';
    let dayEnd = -Infinity;
    let flows: Pick<IntradayHoldings, 'flow' | 'own'>[] = [];
    for (let t = from, next: number; t < to && t <= now; t = next) {
      if (t >= dayEnd) {
        day = formatIsoDay(new Date(t));
        dayEnd = getEndOfDay(day);
      }
      const course = this.getDayValuation(day);
      next = Math.min(t - (t % step) + step, dayEnd);
      const end = Math.min(next, now);
      const held = course.steps?.findLast((one) => one.t < end)?.held ?? course.day;
      const isFlat = held.coins.length === 0 && (held.cash > 0 || wasHeld(course, end));
      const candle = this.calculateCandle(held, cursors, t, isFlat);
      flows.push(...this.listFlows(course, day, t <= course.midnight ? -Infinity : t, end));
      if (!candle) continue;
      const correction = this.getCorrection(course, held, end);
      const { o, h, l, c } = candle;
      const flow = sum(flows, (one) => one.flow);
      const own = flows.flatMap((one) => one.own ?? []);
      candles.push({
        t,
        o: o + correction,
        h: Math.max(h, o, c) + correction,
        l: Math.min(l, o, c) + correction,
        c: c + correction,
        d: day,
        ...(flow && { flow }),
        ...(own.length > 0 && { own }),
      });
      flows = [];
    }
    return candles;
  }

  /**
   * Returns the value of the holdings during one candle, calculated from market prices alone. Returns null if no coin
   * has a price from this time, unless `isFlat` is set. Set `isFlat` if the portfolio has no coins but still needs a
   * candle, for example because it holds cash.
   */
  private calculateCandle(
    { cash, coins }: Holdings,
    cursors: ReadonlyMap<MarketKey, RowCursor>,
    t: number,
    isFlat: boolean,
  ): { o: number; h: number; l: number; c: number } | null {
    const sum = { o: cash, h: cash, l: cash, c: cash };
    let traded = isFlat;
    for (const { id, key, units } of coins) {
      const cursor = cursors.get(key);
      const row = cursor?.getRowAt(t);
      const price = row ? 0 : (cursor?.price ?? this.getPriceWithoutCandles(id));
      if (row) traded = true;
      sum.o += units * (row?.[1] ?? price);
      sum.h += units * (row?.[2] ?? price);
      sum.l += units * (row?.[3] ?? price);
      sum.c += units * (row?.[4] ?? price);
    }
    return traded ? sum : null;
  }
}
