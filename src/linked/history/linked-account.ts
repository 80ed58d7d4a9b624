/**
 * A linked account whose snapshot is being written into the diary. Finds or creates the assets of the account's coins,
 * and determines their prices and the ids of the operations.
 */
import { addAsset, ensureBuiltInStablecoin, isDollarEquivalent } from '../../diary/document/assets';
import { getCashFundName } from '../../diary/document/categories';
import type { AccountConnection, Asset, Day, Diary, EpochMilliseconds, Operation } from '../../diary/types';
import { formatTime, getDayOfMoment } from '../../foundation/time/clock';
import { DAY } from '../../foundation/time/durations';
import { tv } from '../../market/shares/tv';
import { FIAT_CODES, PREDEFINED_STABLECOINS, DOLLAR_LIKE_CURRENCIES } from '../connection/coins';
import { getOriginalCategoryForNewCoins, getPriceExchangeId, getPricePairSymbol } from '../connection/exchanges';
import { parseNonNegativeNumberOrZero } from '../connection/parse-fields';
import type { Holding, LinkedAccountSnapshot } from '../connection/types';

export type OpIdKind = 'trade' | 'dep' | 'wd' | 'wdfee' | 'adj' | 'open' | 'gap' | 'gapout';

/**
 * The closing price of a daily candle isn't used for an event if the candle began this long before the event, or
 * earlier.
 */
const MAX_CLOSE_AGE = 3 * DAY;

/**
 * Creates an operation's id. For trades, deposits and withdrawals it contains the exchange's id of the event, so that
 * all devices create the same operations.
 */
export function createOperationId(connection: AccountConnection, kind: OpIdKind, eventId: string): string {
  return `api-${connection.ex}-${kind}-${eventId.replace(/[^A-Za-z0-9:._-]/g, '')}`;
}

export function getOperationIdWithoutPrefix(connection: AccountConnection, { id }: Operation): string {
  return id.slice(`api-${connection.ex}-`.length);
}

/** Sets the time of an operation, and its day in the time zone of the settings. */
export function setOperationTime(op: Omit<Operation, 'd' | 't'>, time: EpochMilliseconds): Operation {
  return Object.assign(op, { t: time, d: getDayOfMoment(time), time: formatTime(time, false) });
}

/**
 * Returns the diary's asset for a coin of the account, and creates it if necessary. An archived asset becomes active
 * again.
 */
export function findOrCreateCoinAsset(
  doc: Diary,
  connection: AccountConnection,
  { code, sym }: Pick<Holding, 'code'> & Partial<Holding>,
): Asset {
  const known = doc.assets.find(({ api }) => api?.ex === connection.ex && api.code === code);
  const cat = isDollarEquivalent({ id: code, ticker: code, kind: 'market' })
    ? getCashFundName(doc)
    : getOriginalCategoryForNewCoins(connection);
  const asset =
    known ??
    (PREDEFINED_STABLECOINS.has(code) ? ensureBuiltInStablecoin(doc, code) : null) ??
    addAsset(doc, {
      id: code,
      sym: sym ?? getPricePairSymbol(connection, code),
      source: getPriceExchangeId(connection),
      cat,
    });
  const money = FIAT_CODES.has(code) && { source: 'tv', tv: tv.fxTicker(code), cur: 'USD', tvType: 'forex', sym: null };
  return Object.assign(asset, { archived: false, api: { ex: connection.ex, code }, ...money });
}

/**
 * Returns the name of the category for a coin: the cash fund for dollars and stablecoins, and the asset's own category
 * for other coins. An asset without a category also belongs to the cash fund.
 */
export function getCoinCategory(asset: Asset, cashFundName: string): string {
  return isDollarEquivalent(asset) ? cashFundName : asset.cat || cashFundName;
}

export class LinkedAccount {
  readonly fund: string;
  readonly byCode: ReadonlyMap<string, Holding>;
  private readonly today: Day;
  private readonly assets = new Map<string, Asset>();
  /** The times of deposits and withdrawals for which no price was available. */
  private readonly unpriced: ReadonlySet<EpochMilliseconds>;

  constructor(
    readonly doc: Diary,
    readonly connection: AccountConnection,
    readonly snapshot: LinkedAccountSnapshot,
    private readonly livePrice: (id: string) => number | undefined,
  ) {
    this.fund = getCashFundName(doc);
    this.today = getDayOfMoment(snapshot.at);
    this.byCode = new Map(snapshot.holdings.map((holding) => [holding.code, holding]));
    this.unpriced = new Set(doc.ops.flatMap(({ api, price, t }) => (api === 'move' && !price ? t : [])));
  }

  ensureAsset(code: string): Asset {
    const asset =
      this.assets.get(code) ?? findOrCreateCoinAsset(this.doc, this.connection, this.byCode.get(code) ?? { code });
    this.assets.set(code, asset);
    return asset;
  }

  /** Returns all coins that the diary knows from this account, including those that the account no longer holds. */
  listCoins(): [code: string, asset: Asset][] {
    return this.doc.assets.flatMap((asset) => (asset.api?.ex === this.connection.ex ? [[asset.api.code, asset]] : []));
  }

  getHeldUnits(code: string): number {
    return this.byCode.get(code)?.qty ?? 0;
  }

  getCategory(asset: Asset): string {
    return getCoinCategory(asset, this.fund);
  }

  /** The current price in dollars, or 0 if it isn't known. */
  getCurrentPrice(code: string): number {
    if (DOLLAR_LIKE_CURRENCIES.has(code)) return 1;
    const told = parseNonNegativeNumberOrZero(this.byCode.get(code)?.px);
    if (told) return told;
    const asset = this.doc.assets.find(({ api }) => api?.code === code);
    return asset
      ? parseNonNegativeNumberOrZero(this.livePrice(asset.id)) || parseNonNegativeNumberOrZero(asset.apiPx?.p)
      : 0;
  }

  /**
   * Returns the closing price of a past day. Returns 0 for today, and if the price isn't known. For a time before the
   * first candle, the closing price of that candle is used.
   */
  getClosingPrice(code: string, time: EpochMilliseconds): number {
    if (getDayOfMoment(time) >= this.today) return 0;
    const candles = this.snapshot.closes?.get(code) ?? [];
    const candle = candles.findLast(({ t }) => t <= time) ?? candles[0];
    return candle && time - candle.t < MAX_CLOSE_AGE ? candle.c : 0;
  }

  /**
   * Whether an event of a past day is stored without a price, so that the diary looks it up itself: if no closing
   * prices of the coin could be fetched at all, or if the diary already has a deposit or withdrawal of this time
   * without a price.
   */
  isPriceLeftToDiary(code: string, time: EpochMilliseconds): boolean {
    const { closes } = this.snapshot;
    const isEarlier = !DOLLAR_LIKE_CURRENCIES.has(code) && getDayOfMoment(time) < this.today;
    return isEarlier && ((closes !== undefined && !closes.has(code)) || this.unpriced.has(time));
  }

  /**
   * Returns the dollar price of a coin at the time of an event. For today this is the current price. For a past day it
   * is the closing price, because with today's price the change since then would count as income of that day. If the
   * closing price is missing, the current price is used, or 0 if the diary looks up the price itself.
   */
  getPriceAt(code: string, time: EpochMilliseconds): number {
    return this.getClosingPrice(code, time) || (this.isPriceLeftToDiary(code, time) ? 0 : this.getCurrentPrice(code));
  }

  /**
   * Stores the price that the account reported. It is used when the app has no quote of the coin. Creates the coin's
   * asset if the diary has none.
   */
  storePrice({ code, px }: Holding): void {
    const asset = this.ensureAsset(code);
    if (px && px > 0) asset.apiPx = { p: px, ts: this.snapshot.at };
  }
}
