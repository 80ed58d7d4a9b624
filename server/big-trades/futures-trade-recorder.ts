import { DAY, HOUR } from '../../src/foundation/time/durations';
import type { FetchJson } from '../../src/market/exchanges/adapters/adapter';
import { type RawChartEvent, normalize, orders } from '../../src/market/events/events';
import { convertTradesToEvents, parseAggregatedTrades } from '../../src/market/events/trade-lists';
import type { Database } from '../database';
import { BINANCE_FUTURES_HOST } from '../outside/source-limits';
import { ClientQuotas } from '../outside/client-quotas';
import { AsyncCache } from '../async-cache';
import type { BigTrade, BigTradeSource } from './index';
import { type FollowedCoin, BigTradeStore } from './store';

const PAGE = 1000;
const ASK_MS = 8000;
/** The time between two requests. Only one is sent at a time, which is far below the exchange's limit. */
const PACE_MS = 1000;
const EVERY_MS = 5000;
const COINS_AT_MOST = 20;
/** How many coins one client may keep in the list when it is full. Further coins replace that client's own ones. */
const COINS_OF_ONE = 5;
/** A coin that no user has requested for this long is no longer recorded. */
const LATELY_MS = 3 * DAY;
/**
 * Limits the requests for new coins: all clients together may use 30% of the exchange's rate limit, and a single client
 * half of what is left.
 */
const BEGINNINGS = { part: 0.3, ofOne: 1 / 2 };
/** After a longer interruption, the missed trades aren't loaded. */
const BREAK_MS = HOUR;
const UNKNOWN_MS = HOUR;

/** Records large trades of Binance's futures for coins that users have requested recently. */
export class FuturesTradeRecorder implements BigTradeSource {
  readonly source = 'Binance Futures';
  readonly minUsd = 100_000;
  readonly keepDays = 14;
  private readonly store: BigTradeStore;
  private readonly coins: Map<string, FollowedCoin>;
  /** The running requests for new coins. Coins without futures are cached for a while. */
  private readonly beginnings = new AsyncCache<number | null>(UNKNOWN_MS, 500, { good: (since) => since === null });
  /** The client that first requested a coin, until another client requests it, too. */
  private readonly broughtBy = new Map<string, string>();
  private timer: ReturnType<typeof setInterval> | undefined;
  private reading: Promise<void> | null = null;

  private readonly ask: FetchJson;

  constructor(db: Database, fetchJson: FetchJson) {
    this.ask = new ClientQuotas(() => BEGINNINGS.part, BEGINNINGS.ofOne).over(fetchJson);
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
    }, PACE_MS);
  }

  async stop(): Promise<void> {
    clearInterval(this.timer);
    await this.reading;
    this.store.save(this.coins);
  }

  async since(coin: string, clientNetwork: string): Promise<number | null> {
    const now = Date.now();
    const followed = this.coins.get(coin);
    if (!followed) return this.beginnings.get(coin, () => this.follow(coin, clientNetwork));
    if (this.broughtBy.get(coin) !== clientNetwork) this.broughtBy.delete(coin);
    if (now - followed.readTo > BREAK_MS) return this.beginnings.get(coin, () => this.begin(coin));
    followed.askedAt = now;
    return followed.since;
  }

  trades(coin: string, from: number, to: number): AsyncIterable<BigTrade[]> {
    return this.store.read(coin, from, to);
  }

  /** Loads the next trades of the coin whose data is the oldest. */
  async readNextPage(): Promise<void> {
    const now = Date.now();
    for (const [coin, { askedAt }] of this.coins) if (now - askedAt > LATELY_MS) this.coins.delete(coin);
    const [oldest] = [...this.coins].toSorted(([, a], [, b]) => a.readTo - b.readTo);
    if (!oldest || now - oldest[1].readTo < EVERY_MS) return;
    const [coin, followed] = oldest;
    if (now - followed.readTo > BREAK_MS) await this.beginnings.get(coin, () => this.begin(coin, followed.askedAt));
    else this.take(coin, followed, await this.page(coin, followed.next));
  }

  private async follow(coin: string, clientNetwork: string): Promise<number | null> {
    const since = await this.begin(coin);
    if (since === null) return null;
    this.broughtBy.set(coin, clientNetwork);
    if (this.coins.size <= COINS_AT_MOST) return since;
    const requestedByClient = [...this.coins].filter(([other]) => this.broughtBy.get(other) === clientNetwork);
    const [leastRequested] = (requestedByClient.length > COINS_OF_ONE ? requestedByClient : [...this.coins]).toSorted(
      ([, a], [, b]) => a.askedAt - b.askedAt,
    );
    if (leastRequested) this.coins.delete(leastRequested[0]);
    return since;
  }

  /** Begins to record a coin with its latest trades. Returns since when it is recorded; null if it has no futures. */
  private async begin(coin: string, askedAt = Date.now()): Promise<number | null> {
    const trades = await this.page(coin);
    const [first] = trades;
    if (!first) {
      this.coins.delete(coin);
      return null;
    }
    const followed: FollowedCoin = { askedAt, since: first.t + 1, next: Number(first.id), readTo: Date.now() };
    this.coins.set(coin, followed);
    // The first order is skipped, because some of its trades may be older than the list.
    this.take(
      coin,
      followed,
      trades.filter(({ t }) => t > first.t),
    );
    return followed.since;
  }

  /** Returns trades from an id on, the oldest first. Empty for a coin without futures. */
  private async page(coin: string, from?: number): Promise<RawChartEvent[]> {
    const start = from === undefined ? '' : `&fromId=${from}`;
    const url = `https://${BINANCE_FUTURES_HOST}/fapi/v1/aggTrades?symbol=${coin}USDT&limit=${PAGE}${start}`;
    try {
      return convertTradesToEvents(parseAggregatedTrades(await this.ask(url, ASK_MS)), { ex: 'binance', sym: coin });
    } catch (error) {
      if ((error as { status?: number }).status === 400) return [];
      throw error;
    }
  }

  private take(coin: string, followed: FollowedCoin, trades: readonly RawChartEvent[]): void {
    const isFullPage = trades.length === PAGE;
    const last = trades.at(-1);
    followed.readTo = isFullPage && last ? last.t : Date.now();
    if (!last) return;
    // The last order may continue on the next page, so that page begins with it.
    const lastOrderIndex = trades.findIndex(({ t }) => t === last.t);
    const completeOrders = lastOrderIndex === 0 && isFullPage ? trades : trades.slice(0, lastOrderIndex);
    followed.next = Number(trades[completeOrders.length]?.id ?? Number(last.id) + 1);
    const large = normalize(orders(completeOrders), { from: 0, to: Infinity }, this.minUsd).map(
      ({ t, side, price, usd, n = 1 }): BigTrade => [t, side, Number(price.toPrecision(10)), Math.round(usd), n],
    );
    if (large.length > 0) this.store.save(this.coins, coin, large);
  }
}
