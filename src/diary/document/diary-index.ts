import { BITCOIN_PRICE_KEY, isBitcoin, isStable } from './assets';
import { fundName, isManualCat } from './categories';
import { type DayPrice, interpolatePrice } from './interpolate-price';
import { getHeldFiatCode, getExchangeRate } from './asset-currency';
import { type CategoryRoles, listFormerRoles, isBeforeDeletion } from './category-roles';
import { ShareSplits } from './share-splits';
import type { Asset, Day, DayRecord, Diary, Operation } from '../types';
import { areArraysShallowEqual } from '../../foundation/lists';

/** Later than any day. */
export const AFTER_ALL_DAYS = '~';

/** A diary's assets and day prices, found by id. Made anew for every replay; a price series when it is first asked for. */
export class DiaryIndex implements CategoryRoles {
  readonly doc: Diary;
  /** The category that pays for purchases. */
  readonly fund: string;
  private readonly assets: Map<string, Asset>;
  private readonly former: ReturnType<typeof listFormerRoles>;
  /** Those that the prices are of. */
  readonly days: DayRecord[];
  private readonly series: Map<string, DayPrice[]>;
  private readonly newest: Map<string, DayPrice | null>;
  /** What operations took the latest known price of: the next close tells what it was worth meanwhile. */
  readonly open = new Set<string>();
  /** The first day of an operation on something that no day knows a price of: it takes that of the moment. */
  unpriced: Day = AFTER_ALL_DAYS;
  /** What was looked for in vain. */
  readonly unknown = new Set<string>();
  private ownUnits: ShareSplits | null = null;

  /** `earlier`: one that may have been over the very same days; then its prices serve both. */
  constructor(doc: Diary, earlier?: DiaryIndex) {
    this.doc = doc;
    const known = earlier && areArraysShallowEqual(earlier.days, doc.days) ? earlier : null;
    this.days = known?.days ?? doc.days.slice();
    this.series = known?.series ?? new Map<string, DayPrice[]>();
    this.newest = known?.newest ?? new Map<string, DayPrice | null>();
    this.fund = fundName(doc);
    this.assets = new Map(doc.assets.map((asset) => [asset.id, asset]));
    this.former = listFormerRoles(doc.formerCats ?? [], this);
  }

  asset(id: string): Asset | null {
    const known = this.assets.get(id) ?? this.doc.assets.find((asset) => asset.id === id);
    if (!known) this.unknown.add(id);
    return known ?? null;
  }

  /** The category that an asset belongs to by itself. */
  home(id: string): string {
    return this.asset(id)?.cat || this.fund;
  }

  isManual(cat: string): boolean {
    return isManualCat(this.doc, cat);
  }

  /** In what units prices count. */
  get units(): ShareSplits {
    return (this.ownUnits ??= new ShareSplits(this.doc.ops));
  }

  /** As they were at an operation's moment. */
  getRolesAt(moment: Pick<Operation, 'd' | 't'>): CategoryRoles {
    for (const gone of this.former) if (isBeforeDeletion(gone, moment)) return gone.roles;
    return this;
  }

  /** Always worth one dollar. */
  isCash(id: string): boolean {
    return id === 'USDT' || this.asset(id)?.kind === 'cash';
  }

  /** Worth one dollar as long as nobody says otherwise. */
  isStable(id: string): boolean {
    return id === 'USDT' || isStable(this.asset(id));
  }

  /** The money that is held as this asset. */
  money(id: string): string | null {
    return getHeldFiatCode(this.asset(id));
  }

  /** Also before there is such an asset. */
  isBitcoin(id: string): boolean {
    return isBitcoin(this.asset(id) ?? { id });
  }

  /** What a table by asset has of bitcoin itself. */
  getBitcoinEntry<Entry>(table: Readonly<Record<string, Entry>>): Entry | undefined {
    const held = table['BTC'];
    return held && this.isBitcoin('BTC') ? held : undefined;
  }

  /** Tells what the days themselves know; 0 where they don't. */
  private priceIn(id: string): (day: DayRecord) => number {
    const money = this.money(id);
    if (!money) {
      const isBitcoin = id === BITCOIN_PRICE_KEY || this.isBitcoin(id);
      return ({ assets, btcPx }) => Math.max(0, Number(assets?.[id]?.p) || (isBitcoin && Number(btcPx)) || 0);
    }
    return (day) => {
      const rate = getExchangeRate(day, money);
      return rate && 1 / rate;
    };
  }

  /** Whether a day itself knows what it was worth: of money by its rate. */
  hasPriceOn(id: string, day: DayRecord): boolean {
    return this.priceIn(id)(day) > 0;
  }

  /** The newest price over all days. */
  findLastClose(id: string): DayPrice | null {
    let close = this.newest.get(id);
    if (close === undefined) {
      // From the end: a start asks this of every asset, and needs none of their series.
      const priceIn = this.priceIn(id);
      const day = this.doc.days.findLast((one) => priceIn(one) > 0);
      close = day ? { d: day.d, p: priceIn(day) } : null;
      this.newest.set(id, close);
    }
    return close;
  }

  /** For what is held now; 0 when there is none. */
  lastPrice(id: string): number {
    const last = this.findLastClose(id);
    return last ? this.units.adjustPrice(id, last, AFTER_ALL_DAYS) : 0;
  }

  /** By prices of other days, each in the units of its own. */
  interpolatePriceOn(id: string, closes: readonly DayPrice[], day: Day, others?: readonly DayPrice[]): number {
    const { units } = this;
    return interpolatePrice(
      closes,
      day,
      others,
      units.hasSplit(id) ? (price) => units.adjustPrice(id, price, day) : undefined,
    );
  }

  /** What an operation takes for an asset when it names no price itself: what closed days tell of its day. */
  getDefaultPrice(id: string, day: Day): number {
    const closes = this.closes(id);
    if ((closes.at(-1)?.d ?? '') < day) this.open.add(id);
    const price = this.interpolatePriceOn(id, closes, day);
    if (!price && day < this.unpriced) this.unpriced = day;
    return price || this.getLastLivePrice(id, day);
  }

  /** As it was heard last, in the units of a day; 0 when it never was. */
  getLastLivePrice(id: string, day: Day = AFTER_ALL_DAYS): number {
    const { live } = this.doc;
    const p = Math.max(0, Number(live?.prices[id]) || 0);
    return live && p ? this.units.adjustPrice(id, { d: live.d, p }, day) : 0;
  }

  /** A day joined the others at their end. */
  addDay(day: DayRecord): void {
    this.days.push(day);
    for (const [id, prices] of this.series) {
      const p = this.priceIn(id)(day);
      if (p) prices.push({ d: day.d, p });
    }
    this.newest.clear();
  }

  /** In day order. */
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
