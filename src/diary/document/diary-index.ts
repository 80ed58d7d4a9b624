import { BITCOIN_PRICE_KEY, isBitcoin, isStable } from './assets';
import { fundName, isManualCat } from './categories';
import { type DayPrice, interpolatePrice } from './interpolate-price';
import { getHeldFiatCode, getExchangeRate } from './asset-currency';
import { type CategoryRoles, listFormerRoles, isBeforeDeletion } from './category-roles';
import { ShareSplits } from './share-splits';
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
  /** The name of the cash fund, the category that pays for purchases. */
  readonly fund: string;
  private readonly assets: Map<string, Asset>;
  private readonly former: ReturnType<typeof listFormerRoles>;
  /** The day records from which the prices are read. */
  readonly days: DayRecord[];
  private readonly series: Map<string, DayPrice[]>;
  private readonly newest: Map<string, DayPrice | null>;
  /** Assets for which an operation used the latest known price. The next close changes the value of that operation. */
  readonly open = new Set<string>();
  /**
   * The first day with an operation on an asset that has no price on any day. Such an operation uses the live price.
   */
  unpriced: Day = AFTER_ALL_DAYS;
  /** Ids that were looked up although no such asset exists. */
  readonly unknown = new Set<string>();
  private ownUnits: ShareSplits | null = null;

  /** `earlier`: an index whose price lists are reused if it was built from the same days. */
  constructor(doc: Diary, earlier?: DiaryIndex) {
    this.doc = doc;
    const earlierIndex = earlier && areArraysShallowEqual(earlier.days, doc.days) ? earlier : null;
    this.days = earlierIndex?.days ?? doc.days.slice();
    this.series = earlierIndex?.series ?? new Map<string, DayPrice[]>();
    this.newest = earlierIndex?.newest ?? new Map<string, DayPrice | null>();
    this.fund = fundName(doc);
    this.assets = new Map(doc.assets.map((asset) => [asset.id, asset]));
    this.former = listFormerRoles(doc.formerCats ?? [], this);
  }

  asset(id: string): Asset | null {
    const known = this.assets.get(id) ?? this.doc.assets.find((asset) => asset.id === id);
    if (!known) this.unknown.add(id);
    return known ?? null;
  }

  /** The category to which an asset belongs. */
  home(id: string): string {
    return this.asset(id)?.cat || this.fund;
  }

  isManual(cat: string): boolean {
    return isManualCat(this.doc, cat);
  }

  /** The share splits that the user has entered. Prices are stored in the units of their own day. */
  get units(): ShareSplits {
    return (this.ownUnits ??= new ShareSplits(this.doc.ops));
  }

  /** The category roles that applied at an operation's moment. */
  getRolesAt(moment: Pick<Operation, 'd' | 't'>): CategoryRoles {
    for (const gone of this.former) if (isBeforeDeletion(gone, moment)) return gone.roles;
    return this;
  }

  /** Whether an asset is always worth exactly one dollar. */
  isCash(id: string): boolean {
    return id === 'USDT' || this.asset(id)?.kind === 'cash';
  }

  /** Whether an asset is worth one dollar unless an operation states another price. */
  isStable(id: string): boolean {
    return id === 'USDT' || isStable(this.asset(id));
  }

  /** The currency code of an asset that is itself a currency, otherwise null. */
  money(id: string): string | null {
    return getHeldFiatCode(this.asset(id));
  }

  /** Whether an id stands for bitcoin itself. The diary needn't have such an asset. */
  isBitcoin(id: string): boolean {
    return isBitcoin(this.asset(id) ?? { id });
  }

  /** Bitcoin's own entry in a record by asset id. A listed fund with the id "BTC" doesn't count. */
  getBitcoinEntry<Entry>(table: Readonly<Record<string, Entry>>): Entry | undefined {
    const held = table['BTC'];
    return held && this.isBitcoin('BTC') ? held : undefined;
  }

  /** Returns a function that reads the price of an asset from a day's own data, or 0 when the day has none. */
  private priceIn(id: string): (day: DayRecord) => number {
    const heldCurrency = this.money(id);
    if (!heldCurrency) {
      const isBitcoin = id === BITCOIN_PRICE_KEY || this.isBitcoin(id);
      return ({ assets, btcPx }) => Math.max(0, Number(assets?.[id]?.p) || (isBitcoin && Number(btcPx)) || 0);
    }
    return (day) => {
      const rate = getExchangeRate(day, heldCurrency);
      return rate && 1 / rate;
    };
  }

  /** Whether a day itself has a price of an asset. For a currency held as an asset, this is its exchange rate. */
  hasPriceOn(id: string, day: DayRecord): boolean {
    return this.priceIn(id)(day) > 0;
  }

  /** The price of an asset on the last day that has one. */
  findLastClose(id: string): DayPrice | null {
    let close = this.newest.get(id);
    if (close === undefined) {
      // The search starts at the end, because this runs for every asset when the app starts, and the full price lists
      // aren't needed then.
      const priceIn = this.priceIn(id);
      const day = this.doc.days.findLast((one) => priceIn(one) > 0);
      close = day ? { d: day.d, p: priceIn(day) } : null;
      this.newest.set(id, close);
    }
    return close;
  }

  /** The newest close in current units, or 0 when there is none. */
  lastPrice(id: string): number {
    const last = this.findLastClose(id);
    return last ? this.units.adjustPrice(id, last, AFTER_ALL_DAYS) : 0;
  }

  /** Interpolates a price between prices of other days, each of which is in the units of its own day. */
  interpolatePriceOn(id: string, closes: readonly DayPrice[], day: Day, others?: readonly DayPrice[]): number {
    const { units } = this;
    return interpolatePrice(
      closes,
      day,
      others,
      units.hasSplit(id) ? (price) => units.adjustPrice(id, price, day) : undefined,
    );
  }

  /**
   * The price of an asset in an operation that states none: taken from the closed days, or else the last live price.
   */
  getDefaultPrice(id: string, day: Day): number {
    const closes = this.closes(id);
    if ((closes.at(-1)?.d ?? '') < day) this.open.add(id);
    const price = this.interpolatePriceOn(id, closes, day);
    if (!price && day < this.unpriced) this.unpriced = day;
    return price || this.getLastLivePrice(id, day);
  }

  /** The last live price in the units of a day, or 0 when there is none. */
  getLastLivePrice(id: string, day: Day = AFTER_ALL_DAYS): number {
    const { live } = this.doc;
    const p = Math.max(0, Number(live?.prices[id]) || 0);
    return live && p ? this.units.adjustPrice(id, { d: live.d, p }, day) : 0;
  }

  /** Adds a day that was closed after all others. */
  addDay(day: DayRecord): void {
    this.days.push(day);
    for (const [id, prices] of this.series) {
      const p = this.priceIn(id)(day);
      if (p) prices.push({ d: day.d, p });
    }
    this.newest.clear();
  }

  /** The prices of an asset on all days that have one, in day order. */
  closes(id: string): readonly DayPrice[] {
    let prices = this.series.get(id);
    if (!prices) {
      prices = [];
      const priceIn = this.priceIn(id);
      for (const day of this.doc.days) {
        const p = priceIn(day);
        if (p) prices.push({ d: day.d, p });
      }
      this.series.set(id, prices);
    }
    return prices;
  }
}
