/**
 * Calculates the portfolio's figures for a day that the app closed, from the holdings and the stored closing prices.
 * For days from imported reports, see `day-views.ts`.
 */
import { snapToZero } from '../ledger/allocation';
import { createAmounts, type ComputedDiary } from '../document/computed-diary';
import { getUnitsPerDollarOrZero, type DayExchangeRates } from '../document/asset-currency';
import { getPortfolioPeakCapitalIfMostWithdrawn } from '../ledger/day-return';
import { resolveDayExchangeRates, isImportedDayWithUnknownHoldings } from './day-views';
import {
  getNetInflowOfDay,
  getNetInflowBetween,
  listInflowsWithOwnExchangeRates,
  getUnitsHeldAt,
} from '../ledger/ledger';
import type { HoldingsCursor } from '../ledger/holdings-cursor';
import { calculateInflowDifferencesByCurrency, getTotalInRublesAndBitcoin } from '../rates/day-in-currency';
import { getPriceInDollarsOnDay } from './price-on-day';
import type { Amounts, CurrencyDayResult, DayRecord, DayView, ValuedHolding } from '../types';
import { addDays, countDaysBetween } from '../../foundation/time/days';

/**
 * Returns the dollar price of an asset on a closed day: 1 for cash, a price computed from `rates` for a currency that
 * is held as an asset, and `storedPrice` for anything else. 0 means that the price isn't known.
 */
function getPriceOfDay(
  storedPrice: number,
  rates: DayExchangeRates,
  isCash = false,
  heldCurrency: string | null = null,
): number {
  if (isCash) return 1;
  if (!heldCurrency) return storedPrice;
  const rate = getUnitsPerDollarOrZero(rates, heldCurrency);
  return rate && 1 / rate;
}

function estimatePrice(computed: ComputedDiary, { d }: DayRecord, id: string): number {
  return computed.index.findAsset(id) ? getPriceInDollarsOnDay(computed, id, d) : 0;
}

/**
 * Returns the day's price of each asset, in the same order as `ids`. If a held asset has no price on that day, its
 * price is estimated and the asset is added to `unpricedHoldings`. The returned array is reused for the next day.
 */
function listPricesByAssetIndex(
  computed: ComputedDiary,
  day: DayRecord,
  rates: DayExchangeRates,
  { ids, indexById, units, isCash, heldCurrencies, prices, cats }: HoldingsCursor,
): readonly number[] {
  prices.fill(0);
  // Iterating over the record is faster than looking up every asset in it on every day.
  const { assets } = day;
  for (const id in assets) {
    const place = indexById.get(id);
    if (place !== undefined) prices[place] = Number(assets[id]?.p) || 0;
  }
  for (let place = 0; place < ids.length; place++) {
    const own = getPriceOfDay(prices[place] ?? 0, rates, isCash[place], heldCurrencies[place]);
    prices[place] = own;
    if (own) continue;
    const id = ids[place] ?? '';
    // An asset that isn't held on that day needs no price.
    if (!units[place] && !cats.some((cat) => cat.units[place])) continue;
    computed.unpricedHoldings.push({ d: day.d, id });
    prices[place] = estimatePrice(computed, day, id);
  }
  return prices;
}

function sumValues(units: readonly number[], prices: readonly number[]): number {
  let value = 0;
  for (let place = 0; place < prices.length; place++) value += (units[place] ?? 0) * (prices[place] ?? 0);
  return value;
}

/**
 * The figures of a day that the app has closed, computed from the holdings in the ledger and the day's stored prices.
 * The values by asset and by category are computed only when they are first read, because most days of a long history
 * are never shown in detail.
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

  /**
   * The getters of `a` (values by asset) and `cats` (values by category). They are defined on each view itself and not
   * on the prototype, so that an object spread of a view copies these values too.
   */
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

  constructor(computed: ComputedDiary, day: DayRecord, prev: DayView | null, cursor: HoldingsCursor) {
    const { fx, fxs } = resolveDayExchangeRates(computed.doc, day, prev);
    this.fx = fx;
    this.fxs = fxs;
    const prices = listPricesByAssetIndex(computed, day, this, cursor);
    this.#book = computed;
    this.#day = day;
    this.#names = cursor.cats;
    this.#worths = cursor.cats.map((cat) => sumValues(cat.units, prices));
    this.assetSum = sumValues(cursor.units, prices);

    const usd = this.#worths.reduce((sum, value) => sum + value, 0);
    const btc = cursor.ids.indexOf('BTC');
    this.d = day.d;
    this.src = day.src ?? '';
    this.usd = usd;
    // A diary that holds bitcoin uses the price of its holding, so that the holding's value in bitcoin equals its
    // units.
    this.btcPx =
      (cursor.units[btc] && computed.index.isBitcoin('BTC') && prices[btc]) || day.btcPx || prev?.btcPx || null;
    const { rub, btc: bitcoins } = getTotalInRublesAndBitcoin(usd, { fx: this.fx, btcPx: this.btcPx });
    this.rub = rub;
    this.btc = bitcoins;
    this.fxBuy = day.fxBuy ?? null;
    if (day.fxb) this.fxb = day.fxb;
    this.ohlc = day.ohlc ?? null;

    this.prevUsd = prev?.usd ?? null;
    const isIncomparable = isImportedDayWithUnknownHoldings(computed, prev);
    if (isIncomparable && prev) this.gap = countDaysBetween(prev.d, day.d);
    this.flow = isIncomparable
      ? 0
      : prev
        ? getNetInflowBetween(computed, prev.d, day.d)
        : getNetInflowOfDay(computed, day.d);
    this.pnl = isIncomparable || !prev ? 0 : snapToZero(usd - prev.usd - this.flow);
    if (!isIncomparable)
      Object.assign(
        this,
        calculateInflowDifferencesByCurrency(
          this,
          listInflowsWithOwnExchangeRates(computed, prev?.d ?? addDays(day.d, -1), day.d),
        ),
      );
    if (prev && !isIncomparable)
      this.passed = getPortfolioPeakCapitalIfMostWithdrawn(computed, prev.usd, prev.d, day.d, this.flow);
    Object.defineProperty(this, 'a', ClosedDayView.#onDemand.a);
    Object.defineProperty(this, 'cats', ClosedDayView.#onDemand.cats);
  }

  #writeAssets(): Record<string, ValuedHolding> {
    const assets = Object.create(null) as Record<string, ValuedHolding>;
    for (const [id, q] of Object.entries(getUnitsHeldAt(this.#book.ledger, this.d))) {
      if (!q) continue;
      const { index } = this.#book;
      const close = Number(this.#day.assets?.[id]?.p) || 0;
      const own = getPriceOfDay(close, this, index.isCash(id), index.getNonDollarFiatCurrency(id));
      const p = own || estimatePrice(this.#book, this.#day, id);
      assets[id] = { q, p, v: q * p };
    }
    return assets;
  }

  #writeCategories(): Amounts {
    const values = createAmounts();
    for (const [place, value] of this.#worths.entries()) values[this.#names[place]?.name ?? ''] = value;
    return values;
  }
}
