import { BITCOIN_PRICE_KEY, isBitcoin, isDollarEquivalent } from './assets';
import { getCashFundName, isManualCategory } from './categories';
import { type DayPrice, interpolatePrice, type PriceAdjustment } from './interpolate-price';
import { getAssetCurrency, getNonDollarFiatCurrency, getUnitsPerDollarOrZero } from './asset-currency';
import { isPricedByStockExchange } from './price-sources';
import { type CategoryRoles, listDefaultCategoriesBeforeDeletions, isDeletionAtOrAfter } from './category-roles';
import { EnteredSplits } from './share-splits';
import { findLastIndexUpTo } from './search-by-day';
import type { Asset, Day, DayRecord, Diary, Operation } from '../types';
import { areArraysShallowEqual } from '../../foundation/lists';

/** A text that sorts after every day. */
export const AFTER_ALL_DAYS = '~';

/**
 * Finds a diary's assets and day prices by id. A new index is created for every replay; the price list of an asset is
 * built when it is first needed.
 */
export class DiaryIndex implements CategoryRoles {
  readonly doc: Diary;
  /**
   * The name of the cash fund, the category that pays for a purchase if the purchase's own category has too little
   * money.
   */
  readonly fund: string;
  private readonly assets: Map<string, Asset>;
  private readonly formerRoles: ReturnType<typeof listDefaultCategoriesBeforeDeletions>;
  /** The closed days for which the cached price lists are valid. */
  readonly days: DayRecord[];
  private readonly closesByAsset: Map<string, DayPrice[]>;
  private readonly lastCloseByAsset: Map<string, DayPrice | null>;
  /**
   * The ids of assets that have an operation without a price, and no closing price for the operation's day or a later
   * one. Such an operation is valued at the latest known price until the next closing price is stored.
   */
  readonly assetsAwaitingClose = new Set<string>();
  /**
   * The first day with an operation that states no price and whose asset has no closing price on any day. Such an
   * operation uses the live price. `AFTER_ALL_DAYS` if there is no such operation.
   */
  firstUnpricedDay: Day = AFTER_ALL_DAYS;
  /**
   * Ids that were looked up although no such asset exists. If one of these assets is added later, all days must be
   * recomputed.
   */
  readonly missingAssetIds = new Set<string>();
  private cachedSplits: EnteredSplits | null = null;

  /** The price lists of the `earlier` index are reused if it was built from the same days. */
  constructor(doc: Diary, earlier?: DiaryIndex) {
    this.doc = doc;
    const earlierIndex = earlier && areArraysShallowEqual(earlier.days, doc.days) ? earlier : null;
    this.days = earlierIndex?.days ?? doc.days.slice();
    this.closesByAsset = earlierIndex?.closesByAsset ?? new Map<string, DayPrice[]>();
    this.lastCloseByAsset = earlierIndex?.lastCloseByAsset ?? new Map<string, DayPrice | null>();
    this.fund = getCashFundName(doc);
    this.assets = new Map(doc.assets.map((asset) => [asset.id, asset]));
    this.formerRoles = listDefaultCategoriesBeforeDeletions(doc.formerCats ?? [], this);
  }

  findAsset(id: string): Asset | null {
    const known = this.assets.get(id) ?? this.doc.assets.find((asset) => asset.id === id);
    if (!known) this.missingAssetIds.add(id);
    return known ?? null;
  }

  /** The category to which an asset belongs, or the cash fund if the asset is unknown. */
  getAssetCategory(id: string): string {
    return this.findAsset(id)?.cat || this.fund;
  }

  isManual(cat: string): boolean {
    return isManualCategory(this.doc, cat);
  }

  /**
   * The share splits that the user has entered. A stored price is for one share as it was on the day of the price. The
   * splits are needed to adjust it when it is used for another day.
   */
  get splits(): EnteredSplits {
    return (this.cachedSplits ??= new EnteredSplits(this.doc.ops));
  }

  /**
   * Returns the categories that operations used by default at the given moment, including categories that were deleted
   * later.
   */
  getRolesAt(moment: Pick<Operation, 'd' | 't'>): CategoryRoles {
    for (const gone of this.formerRoles) if (isDeletionAtOrAfter(gone, moment)) return gone.roles;
    return this;
  }

  /** Whether an asset is always worth exactly one dollar. */
  isCash(id: string): boolean {
    return id === 'USDT' || this.findAsset(id)?.kind === 'cash';
  }

  /**
   * Whether an asset is cash or one of the main dollar stablecoins. An operation that states no price usually counts
   * such an asset as one dollar.
   */
  isStable(id: string): boolean {
    return id === 'USDT' || isDollarEquivalent(this.findAsset(id));
  }

  /** The currency code of an asset that is itself a currency, otherwise null. */
  getNonDollarFiatCurrency(id: string): string | null {
    return getNonDollarFiatCurrency(this.findAsset(id));
  }

  /** Whether an id stands for bitcoin itself. The diary needn't have such an asset. */
  isBitcoin(id: string): boolean {
    return isBitcoin(this.findAsset(id) ?? { id });
  }

  /**
   * Returns bitcoin's entry in a record whose keys are asset ids. Returns undefined if there is no such entry, or if
   * "BTC" is the id of another asset in this diary, such as a fund.
   */
  getBitcoinEntry<Entry>(table: Readonly<Record<string, Entry>>): Entry | undefined {
    const held = table['BTC'];
    return held && this.isBitcoin('BTC') ? held : undefined;
  }

  /** Returns a function that reads the price of an asset from a day's own data, or 0 when the day has none. */
  private createDayPriceReader(id: string): (day: DayRecord) => number {
    const heldCurrency = this.getNonDollarFiatCurrency(id);
    if (!heldCurrency) {
      const isBitcoin = id === BITCOIN_PRICE_KEY || this.isBitcoin(id);
      return ({ assets, btcPx }) => Math.max(0, Number(assets?.[id]?.p) || (isBitcoin && Number(btcPx)) || 0);
    }
    return (day) => {
      const rate = getUnitsPerDollarOrZero(day, heldCurrency);
      return rate && 1 / rate;
    };
  }

  /**
   * Whether a day itself has a price of an asset. For a currency held as an asset, the day must have its exchange rate.
   */
  hasPriceOn(id: string, day: DayRecord): boolean {
    return this.createDayPriceReader(id)(day) > 0;
  }

  /**
   * Returns the asset's price on the last day that has one, not adjusted for later splits. Null when no day has a
   * price.
   */
  findLastClose(id: string): DayPrice | null {
    let close = this.lastCloseByAsset.get(id);
    if (close === undefined) {
      // The search starts at the end, because this runs for every asset when the app starts, and the full price lists
      // aren't needed then.
      const priceIn = this.createDayPriceReader(id);
      const day = this.doc.days.findLast((one) => priceIn(one) > 0);
      close = day ? { d: day.d, p: priceIn(day) } : null;
      this.lastCloseByAsset.set(id, close);
    }
    return close;
  }

  /** The latest closing price of an asset, adjusted for all later share splits, or 0 when there is none. */
  getLastPrice(id: string): number {
    const last = this.findLastClose(id);
    return last ? this.splits.adjustPrice(id, last, AFTER_ALL_DAYS) : 0;
  }

  /**
   * Returns the price of an asset on `day`, interpolated if neither list has a price of that day. `others` is only used
   * for days that `closes` lacks. Both lists contain the prices as they were on their own days, not adjusted for later
   * share splits. With a `currency`, the price in this currency is interpolated instead of the one in dollars, and
   * converted at `rateOfDay`.
   */
  interpolatePriceOn(
    id: string,
    closes: readonly DayPrice[],
    day: Day,
    others?: readonly DayPrice[],
    currency: string | null = null,
    rateOfDay = currency ? this.getExchangeRate(currency, day) : 0,
  ): number {
    const { splits: units } = this;
    const adjustPrice: PriceAdjustment = (price) => {
      const rate = currency && price.d !== day ? this.getExchangeRate(currency, price.d) : 0;
      return units.adjustPrice(id, price, day) * (rate && rateOfDay ? rate / rateOfDay : 1);
    };
    return interpolatePrice(closes, day, others, currency || units.hasSplit(id) ? adjustPrice : undefined);
  }

  /** The currency in which an asset is quoted on a stock exchange. Null if it is the dollar, or if there is none. */
  getForeignQuoteCurrency(id: string): string | null {
    const asset = this.findAsset(id);
    const currency = isPricedByStockExchange(asset) ? getAssetCurrency(asset) : 'USD';
    return currency === 'USD' ? null : currency;
  }

  /**
   * How many units of a national currency one dollar cost on a day, or 0 if the day was closed without a rate. A day
   * that isn't closed has the rate of the last closed day before it, or else that of the first closed day. Use this
   * method only for the replay of operations. Once the days are computed, `getExchangeRatesOnDay` has their rates.
   */
  getExchangeRate(currency: string, day: Day): number {
    const closed = this.days[findLastIndexUpTo(this.days, day)];
    const known = closed?.d === day ? undefined : this.doc.settings.ratesBefore?.[day]?.[currency];
    return known?.rate || getUnitsPerDollarOrZero(closed ?? this.days[0] ?? {}, currency);
  }

  /**
   * The price of an asset in an operation that states none: the closing price of the day, or else the price that was
   * paid, or else a price estimated from the closing prices before and after the day. If there are no closing prices,
   * the last live price is used. Returns 0 when that is unknown, too. With a `currency`, the price in this currency is
   * estimated instead of the one in dollars.
   */
  getDefaultPrice(id: string, day: Day, paidPrice = 0, currency: string | null = null): number {
    const closes = this.listCloses(id);
    if ((closes.at(-1)?.d ?? '') < day) this.assetsAwaitingClose.add(id);
    const paid = paidPrice ? [{ d: day, p: paidPrice }] : undefined;
    const price = this.interpolatePriceOn(id, closes, day, paid, currency);
    if (!price && day < this.firstUnpricedDay) this.firstUnpricedDay = day;
    return price || this.getLastLivePrice(id, day);
  }

  /**
   * Returns the last live price of an asset, adjusted for share splits so that it fits the number of shares on the
   * given day. Returns 0 when there is none.
   */
  getLastLivePrice(id: string, day: Day = AFTER_ALL_DAYS): number {
    const { live } = this.doc;
    const p = Math.max(0, Number(live?.prices[id]) || 0);
    return live && p ? this.splits.adjustPrice(id, { d: live.d, p }, day) : 0;
  }

  /**
   * Adds a closed day, which must be later than all others. The cached price lists are extended instead of being built
   * again.
   */
  addDay(day: DayRecord): void {
    this.days.push(day);
    for (const [id, prices] of this.closesByAsset) {
      const p = this.createDayPriceReader(id)(day);
      if (p) prices.push({ d: day.d, p });
    }
    this.lastCloseByAsset.clear();
  }

  /** The prices of an asset on all days that have one, in day order. */
  listCloses(id: string): readonly DayPrice[] {
    let prices = this.closesByAsset.get(id);
    if (!prices) {
      prices = [];
      const priceIn = this.createDayPriceReader(id);
      for (const day of this.doc.days) {
        const p = priceIn(day);
        if (p) prices.push({ d: day.d, p });
      }
      this.closesByAsset.set(id, prices);
    }
    return prices;
  }
}
