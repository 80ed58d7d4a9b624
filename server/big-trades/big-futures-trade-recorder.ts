import { DAY, HOUR } from '../../src/foundation/time/durations';
import type { FetchJson } from '../../src/market/exchanges/adapters/adapter';
import {
  type RawTradeOrLiquidation,
  normalizeTradesOrLiquidations,
  combineFillsToOrders,
} from '../../src/market/events/events';
import { convertTradesToEvents, parseTradesInBinanceFormat } from '../../src/market/events/trade-lists';
import type { Database } from '../database';
import { BINANCE_FUTURES_HOST } from '../data-sources/source-limits';
import { DataSourceQuotas } from '../data-sources/data-source-quotas';
import { AsyncCache } from '../async-cache';
import type { BigTrade, BigTradeSource } from './index';
import { type FollowedCoin, BigTradeStore } from './big-trade-store';

const TRADES_PER_PAGE = 1000;
const REQUEST_TIMEOUT_MS = 8000;
/**
 * The time between two requests for new trades of the recorded coins. One request per second is far below the
 * exchange's rate limit.
 */
const REQUEST_INTERVAL_MS = 1000;
const COIN_UPDATE_INTERVAL_MS = 5000;
const MAX_COINS = 20;
/**
 * How many coins one client may keep in the list of recorded coins when that list is full. The client's next coin then
 * replaces one of its own.
 */
const MAX_COINS_PER_CLIENT = 5;
/** A coin that no user has requested for this long is no longer recorded. */
const FOLLOW_MS = 3 * DAY;
/**
 * Limits the requests for new coins: all clients together may use 30% of the exchange's rate limit, and a single client
 * half of what is left of these 30%.
 */
const NEW_COIN_QUOTA = { clientsShare: 0.3, sharePerClient: 1 / 2 };
/** If the recording was interrupted for longer than this, the missed trades aren't loaded. */
const MAX_GAP_MS = HOUR;
const UNKNOWN_COIN_CACHE_MS = HOUR;

/** Records large trades of Binance's futures for coins that users have requested recently. */
export class BigFuturesTradeRecorder implements BigTradeSource {
  readonly source = 'Binance Futures';
  readonly minUsd = 100_000;
  readonly keepDays = 14;
  private readonly store: BigTradeStore;
  private readonly coins: Map<string, FollowedCoin>;
  /** The running requests that begin to record a coin. If a coin has no futures, this result is cached for an hour. */
  private readonly startingCoins = new AsyncCache<number | null>(UNKNOWN_COIN_CACHE_MS, 500, {
    isCacheable: (since) => since === null,
  });
  /** For each coin that only one client has requested, the network address of that client. */
  private readonly firstRequestedBy = new Map<string, string>();
  private timer: ReturnType<typeof setInterval> | undefined;
  private reading: Promise<void> | null = null;

  private readonly fetchJson: FetchJson;

  constructor(db: Database, fetchJson: FetchJson) {
    this.fetchJson = new DataSourceQuotas(() => NEW_COIN_QUOTA.clientsShare, NEW_COIN_QUOTA.sharePerClient).withQuota(
      fetchJson,
    );
    this.store = new BigTradeStore(db, this.keepDays);
    this.coins = this.store.loadFollowedCoins();
  }

  start(): void {
    this.timer = setInterval(() => {
      this.reading ??= this.readNextPage()
        .catch(() => {})
        .finally(() => {
          this.reading = null;
        });
    }, REQUEST_INTERVAL_MS);
  }

  async stop(): Promise<void> {
    clearInterval(this.timer);
    await this.reading;
    this.store.save(this.coins);
  }

  async getRecordedSince(coin: string, clientNetwork: string): Promise<number | null> {
    const now = Date.now();
    const followed = this.coins.get(coin);
    if (!followed) return this.startingCoins.get(coin, () => this.addCoin(coin, clientNetwork));
    if (this.firstRequestedBy.get(coin) !== clientNetwork) this.firstRequestedBy.delete(coin);
    if (now - followed.readTo > MAX_GAP_MS) return this.startingCoins.get(coin, () => this.startRecording(coin));
    followed.askedAt = now;
    return followed.since;
  }

  readTrades(coin: string, from: number, to: number): AsyncIterable<BigTrade[]> {
    return this.store.read(coin, from, to);
  }

  /**
   * Loads the next trades of the coin that was updated the longest time ago. Also stops recording coins that no user
   * has requested for three days.
   */
  async readNextPage(): Promise<void> {
    const now = Date.now();
    for (const [coin, followed] of this.coins) {
      if (now - followed.askedAt > FOLLOW_MS) this.coins.delete(coin);
      // If the clock was set back, the last update would otherwise be in the future.
      followed.readTo = Math.min(followed.readTo, now);
    }
    const [oldest] = [...this.coins].toSorted(([, a], [, b]) => a.readTo - b.readTo);
    if (!oldest || now - oldest[1].readTo < COIN_UPDATE_INTERVAL_MS) return;
    const [coin, followed] = oldest;
    if (now - followed.readTo > MAX_GAP_MS)
      await this.startingCoins.get(coin, () => this.startRecording(coin, followed.askedAt));
    else this.saveLargeOrders(coin, followed, await this.loadTrades(coin, followed.next));
  }

  private async addCoin(coin: string, clientNetwork: string): Promise<number | null> {
    const since = await this.startRecording(coin);
    if (since === null) return null;
    this.firstRequestedBy.set(coin, clientNetwork);
    if (this.coins.size <= MAX_COINS) return since;
    const requestedByClient = [...this.coins].filter(([other]) => this.firstRequestedBy.get(other) === clientNetwork);
    const [leastRequested] = (
      requestedByClient.length > MAX_COINS_PER_CLIENT ? requestedByClient : [...this.coins]
    ).toSorted(([, a], [, b]) => a.askedAt - b.askedAt);
    if (leastRequested) this.coins.delete(leastRequested[0]);
    return since;
  }

  /**
   * Begins to record a coin, starting with its latest trades. Returns the time since which its trades are recorded;
   * null if the exchange has no futures of the coin.
   */
  private async startRecording(coin: string, askedAt = Date.now()): Promise<number | null> {
    const trades = await this.loadTrades(coin);
    const [first] = trades;
    if (!first) {
      this.coins.delete(coin);
      return null;
    }
    const followed: FollowedCoin = { askedAt, since: first.t + 1, next: Number(first.id), readTo: Date.now() };
    this.coins.set(coin, followed);
    // The first order is skipped, because some of its trades may be older than the list.
    this.saveLargeOrders(
      coin,
      followed,
      trades.filter(({ t }) => t > first.t),
    );
    return followed.since;
  }

  /**
   * Returns up to 1000 trades, the oldest first. They begin with the trade id `from`; if `from` is undefined, they are
   * the latest trades. The list is empty if there are no new trades, or if the exchange has no futures of the coin.
   */
  private async loadTrades(coin: string, from?: number): Promise<RawTradeOrLiquidation[]> {
    const start = from === undefined ? '' : `&fromId=${from}`;
    const url = `https://${BINANCE_FUTURES_HOST}/fapi/v1/aggTrades?symbol=${coin}USDT&limit=${TRADES_PER_PAGE}${start}`;
    try {
      return convertTradesToEvents(parseTradesInBinanceFormat(await this.fetchJson(url, REQUEST_TIMEOUT_MS)), {
        ex: 'binance',
        sym: coin,
      });
    } catch (error) {
      if ((error as { status?: number }).status === 400) return [];
      throw error;
    }
  }

  private saveLargeOrders(coin: string, followed: FollowedCoin, trades: readonly RawTradeOrLiquidation[]): void {
    const isFullPage = trades.length === TRADES_PER_PAGE;
    const last = trades.at(-1);
    followed.readTo = isFullPage && last ? last.t : Date.now();
    if (!last) return;
    // The last order may continue on the next page, so that page begins with it.
    const lastOrderIndex = trades.findIndex(({ t }) => t === last.t);
    const completeOrders = lastOrderIndex === 0 && isFullPage ? trades : trades.slice(0, lastOrderIndex);
    followed.next = Number(trades[completeOrders.length]?.id ?? Number(last.id) + 1);
    const large = normalizeTradesOrLiquidations(
      combineFillsToOrders(completeOrders),
      { from: 0, to: Infinity },
      this.minUsd,
    ).map(({ t, side, price, usd, n = 1 }): BigTrade => [t, side, Number(price.toPrecision(10)), Math.round(usd), n]);
    if (large.length > 0) this.store.save(this.coins, coin, large);
  }
}
