import { snapToZero } from '../ledger/allocation';
import { createAmounts, type ComputedDiary } from '../document/computed-diary';
import { getExchangeRate, type DayExchangeRates } from '../document/asset-currency';
import { getPortfolioPassThroughCapital } from '../ledger/day-return';
import { resolveDayRates, isHistoryRestart } from './day-views';
import { flowOn, sumFlowsBetween, listFlowsWithOwnRates, getUnitsHeldAt } from '../ledger/ledger';
import type { HoldingsCursor } from '../ledger/holdings-cursor';
import { calculateFlowFxDifferences, convertToRublesAndBitcoin } from '../rates/day-in-currency';
import { getAssetPriceOnDay } from './price-on-day';
import type { Amounts, CurrencyDayResult, DayRecord, DayView, ValuedHolding } from '../types';
import { addDays, diffDays } from '../../foundation/time/days';

/** `close`: what the day itself says, 0 when nothing. `rates`: its own, else those of the day before. */
function ownPrice(close: number, rates: DayExchangeRates, cash = false, money: string | null = null): number {
  if (cash) return 1;
  if (!money) return close;
  const rate = getExchangeRate(rates, money);
  return rate && 1 / rate;
}

function guessPrice(book: ComputedDiary, { d }: DayRecord, id: string): number {
  return book.index.asset(id) ? getAssetPriceOnDay(book, id, d) : 0;
}

/** The day's prices by the places of the sweep. They hold until the next day's are asked for. */
function pricesOn(
  book: ComputedDiary,
  day: DayRecord,
  rates: DayExchangeRates,
  { ids, places, units, cash, money, prices, cats }: HoldingsCursor,
): readonly number[] {
  prices.fill(0);
  // Going through the record is quicker than looking for each asset in it, fifty times for every day.
  const { assets } = day;
  for (const id in assets) {
    const place = places.get(id);
    if (place !== undefined) prices[place] = Number(assets[id]?.p) || 0;
  }
  for (let place = 0; place < ids.length; place++) {
    const own = ownPrice(prices[place] ?? 0, rates, cash[place], money[place]);
    prices[place] = own;
    if (own) continue;
    const id = ids[place] ?? '';
    // What nobody holds any more needs no price.
    if (!units[place] && !cats.some((cat) => cat.units[place])) continue;
    book.unpricedHoldings.push({ d: day.d, id });
    prices[place] = guessPrice(book, day, id);
  }
  return prices;
}

function worthOf(units: readonly number[], prices: readonly number[]): number {
  let worth = 0;
  for (let place = 0; place < prices.length; place++) worth += (units[place] ?? 0) * (prices[place] ?? 0);
  return worth;
}

/**
 * A day closed by the app: the ledger's holdings at the day's prices. The assets and categories behind its value
 * are written out when somebody looks, which for most days of a long history nobody does.
 */
export class ClosedDayView implements DayView {
  readonly d: string;
  readonly src: string;
  readonly fx: number | null;
  readonly fxBuy: number | null;
  readonly btcPx: number | null;
  readonly fxb?: Amounts;
  readonly ohlc: DayView['ohlc'];
  readonly usd: number;
  readonly rub: number | null;
  readonly btc: number | null;
  declare readonly a: Record<string, ValuedHolding>;
  declare readonly cats: Amounts;
  readonly assetSum: number;
  readonly flow: number;
  readonly flowOwn?: Amounts;
  readonly passed?: number;
  readonly pnl: number;
  readonly gap?: number;
  readonly prevUsd: number | null;
  fxs: Amounts | null;
  fxGuess?: true;
  ret = 0;
  cur: Record<string, CurrencyDayResult> = {};

  readonly #book: ComputedDiary;
  readonly #day: DayRecord;
  readonly #worths: readonly number[];
  readonly #names: readonly { name: string }[];
  #assets?: Record<string, ValuedHolding>;
  #categories?: Amounts;

  /** Properties of the view itself: a copy of it has them too. */
  static readonly #onDemand: Record<'a' | 'cats', PropertyDescriptor & ThisType<ClosedDayView>> = {
    a: {
      enumerable: true,
      get() {
        return (this.#assets ??= this.#writeAssets());
      },
    },
    cats: {
      enumerable: true,
      get() {
        return (this.#categories ??= this.#writeCategories());
      },
    },
  };

  constructor(book: ComputedDiary, day: DayRecord, prev: DayView | null, sweep: HoldingsCursor) {
    const { fx, fxs } = resolveDayRates(book.doc, day, prev);
    this.fx = fx;
    this.fxs = fxs;
    const prices = pricesOn(book, day, this, sweep);
    this.#book = book;
    this.#day = day;
    this.#names = sweep.cats;
    this.#worths = sweep.cats.map((cat) => worthOf(cat.units, prices));
    this.assetSum = worthOf(sweep.units, prices);

    const usd = this.#worths.reduce((sum, worth) => sum + worth, 0);
    const btc = sweep.ids.indexOf('BTC');
    this.d = day.d;
    this.src = day.src ?? '';
    this.usd = usd;
    // Whoever holds bitcoin and counts in it has as many as he has.
    this.btcPx = (sweep.units[btc] && book.index.isBitcoin('BTC') && prices[btc]) || day.btcPx || prev?.btcPx || null;
    const { rub, btc: coins } = convertToRublesAndBitcoin(usd, { fx: this.fx, btcPx: this.btcPx });
    this.rub = rub;
    this.btc = coins;
    this.fxBuy = day.fxBuy ?? null;
    if (day.fxb) this.fxb = day.fxb;
    this.ohlc = day.ohlc ?? null;

    this.prevUsd = prev?.usd ?? null;
    const anew = isHistoryRestart(book, prev);
    if (anew && prev) this.gap = diffDays(prev.d, day.d);
    this.flow = anew ? 0 : prev ? sumFlowsBetween(book, prev.d, day.d) : flowOn(book, day.d);
    this.pnl = anew || !prev ? 0 : snapToZero(usd - prev.usd - this.flow);
    if (!anew)
      Object.assign(
        this,
        calculateFlowFxDifferences(this, listFlowsWithOwnRates(book, prev?.d ?? addDays(day.d, -1), day.d)),
      );
    if (prev && !anew) this.passed = getPortfolioPassThroughCapital(book, prev.usd, prev.d, day.d, this.flow);
    Object.defineProperty(this, 'a', ClosedDayView.#onDemand.a);
    Object.defineProperty(this, 'cats', ClosedDayView.#onDemand.cats);
  }

  #writeAssets(): Record<string, ValuedHolding> {
    const assets = Object.create(null) as Record<string, ValuedHolding>;
    for (const [id, q] of Object.entries(getUnitsHeldAt(this.#book.walk, this.d))) {
      if (!q) continue;
      const { index } = this.#book;
      const close = Number(this.#day.assets?.[id]?.p) || 0;
      const own = ownPrice(close, this, index.isCash(id), index.money(id));
      const p = own || guessPrice(this.#book, this.#day, id);
      assets[id] = { q, p, v: q * p };
    }
    return assets;
  }

  #writeCategories(): Amounts {
    const worths = createAmounts();
    for (const [place, worth] of this.#worths.entries()) worths[this.#names[place]?.name ?? ''] = worth;
    return worths;
  }
}
