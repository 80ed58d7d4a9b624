/**
 * Caches stock prices for all open pages. Each page requests its own list from TradingView's screener every half
 * minute, but the lists have mostly the same tickers. So recent prices are reused, and the missing ones are requested
 * together.
 */
import { DATA_SOURCE_HOSTS } from '../../src/foundation/network/hosts';
import { parseJson } from '../../src/foundation/storage/parse-json';
import { MINUTE, SECOND } from '../../src/foundation/time/durations';
import { sleep } from '../../src/foundation/time/waiting';
import { getValueAtPath } from '../../src/foundation/type-guards';
import {
  TRADINGVIEW_FORM_HEADERS,
  GLOBAL_SCREENER,
  SCREENER_MARKETS,
  createScreenerRequestBody,
} from '../../src/market/shares/screener';
import type { DataSourceFetcher, DataSourceResponse } from '../data-sources/source';
import { AsyncCache } from '../async-cache';
import { RateLimiter } from '../requests/kit/rate-limiter';
import { runEvenIfClientDisconnects } from '../requests/load-control/server-task';

const PRICE_CACHE_MS = 5 * SECOND;
const MAX_CACHED_PRICES = 5000;
/** How long requested tickers are collected before they are sent in one request. */
const COLLECT_MS = 20;
/**
 * The minimum time between two updates of a market's prices. An update with many tickers consists of several requests.
 */
const REQUEST_INTERVAL_MS = SECOND;
const TICKERS_PER_REQUEST = 300;
/**
 * How many uncached tickers one client may request per minute. Further requests of the client are passed on to the data
 * source instead of being answered from this cache.
 */
const MAX_NEW_TICKERS_PER_CLIENT = 3000;

interface ScreenerRow {
  s: string;
}

/** The data source has responded, but without prices. */
class ScreenerError extends Error {
  constructor(readonly response: DataSourceResponse) {
    super(`The screener: HTTP ${response.status}`);
  }
}

/** Requests and caches the stock prices of one market of TradingView's screener. */
class ScreenerMarket {
  /** The latest prices; null for a ticker that the screener doesn't know. */
  private readonly rows = new AsyncCache<ScreenerRow | null>(PRICE_CACHE_MS, MAX_CACHED_PRICES);
  private nextRequest: { tickers: string[]; rows: Promise<ReadonlyMap<string, ScreenerRow>> } | undefined;
  private canRequestAgain = Promise.resolve();

  constructor(
    private readonly url: string,
    private readonly source: DataSourceFetcher,
  ) {}

  /** Returns the prices of the tickers. `added` is the number of tickers that weren't cached. */
  getPrices(tickers: readonly string[]): { rows: Promise<ScreenerRow[]>; added: number } {
    let added = 0;
    const rowPromises = tickers.map((ticker) =>
      this.rows.get(ticker, () => {
        added++;
        return this.addToNextRequest(ticker);
      }),
    );
    return { rows: Promise.all(rowPromises).then((rows) => rows.filter((row) => row !== null)), added };
  }

  private async addToNextRequest(ticker: string): Promise<ScreenerRow | null> {
    this.nextRequest ??= runEvenIfClientDisconnects(() => this.createNextRequest());
    this.nextRequest.tickers.push(ticker);
    return (await this.nextRequest.rows).get(ticker) ?? null;
  }

  private createNextRequest() {
    const tickers: string[] = [];
    const rows = Promise.all([sleep(COLLECT_MS), this.canRequestAgain]).then(() => {
      this.nextRequest = undefined;
      this.canRequestAgain = sleep(REQUEST_INTERVAL_MS);
      return this.fetchPrices(tickers);
    });
    return { tickers, rows };
  }

  private async fetchPrices(tickers: readonly string[]): Promise<ReadonlyMap<string, ScreenerRow>> {
    const parts: Promise<ScreenerRow[]>[] = [];
    for (let first = 0; first < tickers.length; first += TICKERS_PER_REQUEST) {
      parts.push(this.fetchPart(tickers.slice(first, first + TICKERS_PER_REQUEST)));
    }
    return new Map((await Promise.all(parts)).flat().map((row) => [row.s, row]));
  }

  private async fetchPart(tickers: readonly string[]): Promise<ScreenerRow[]> {
    const body = JSON.stringify(createScreenerRequestBody(tickers));
    const answer = await this.source({ method: 'POST', url: this.url, headers: TRADINGVIEW_FORM_HEADERS, body });
    const rows = answer.status === 200 ? getValueAtPath(parseJson(answer.body.toString()), 'data') : null;
    if (!Array.isArray(rows)) throw new ScreenerError(answer);
    return rows.filter((row): row is ScreenerRow => typeof getValueAtPath(row, 's') === 'string');
  }
}

/** The text before and after the list of tickers in the app's request for stock prices. */
const [REQUEST_START = '', REQUEST_END = ''] = JSON.stringify(createScreenerRequestBody(['?'])).split('"?"');
/**
 * A ticker consists of an exchange and a symbol. Others aren't accepted, because the data source might refuse the whole
 * request.
 */
const TICKER_PATTERN = String.raw`"[A-Z\d_]{1,20}:[\w.!&/+'-]{1,40}"`;
const TICKER_LIST = new RegExp(`^${TICKER_PATTERN}(?:,${TICKER_PATTERN}){0,${TICKERS_PER_REQUEST - 1}}$`);

/**
 * Returns the tickers whose prices a request asks for. The list is empty if the request's text doesn't have exactly the
 * form in which the app sends it. This form is checked before the text is parsed, because parsing a request with
 * thousands of fields takes long.
 */
function parseTickers(body: string): readonly string[] {
  const list = body.slice(REQUEST_START.length, -REQUEST_END.length);
  if (body !== REQUEST_START + list + REQUEST_END || !TICKER_LIST.test(list)) return [];
  return (parseJson(`[${list}]`) as string[] | null) ?? [];
}

export class StockPriceCache {
  private readonly markets: ReadonlyMap<string, ScreenerMarket>;
  private readonly newTickers = new RateLimiter(MAX_NEW_TICKERS_PER_CLIENT, MINUTE);

  constructor(source: DataSourceFetcher) {
    const urls = [GLOBAL_SCREENER, ...SCREENER_MARKETS].map(
      (market) => `https://${DATA_SOURCE_HOSTS.tvScan}/${market}/scan`,
    );
    this.markets = new Map(urls.map((url) => [url, new ScreenerMarket(url, source)]));
  }

  /**
   * Returns the prices of the requested tickers in the form of the screener's response, from the cache where possible.
   * Returns undefined for any other request, and for a client with too many new tickers; the relay then sends the
   * request itself.
   */
  respond(url: string, body: string, client: string): Promise<DataSourceResponse> | undefined {
    const market = this.markets.get(url);
    const tickers = market ? parseTickers(body) : [];
    if (!market || tickers.length === 0 || this.newTickers.isLimitReached(client)) return undefined;
    const { rows, added } = market.getPrices(tickers);
    if (added > 0) this.newTickers.add(client, added);
    return rows.then(
      (data) => {
        const answer = JSON.stringify({ totalCount: data.length, data });
        return { status: 200, type: 'application/json; charset=utf-8', body: Buffer.from(answer) };
      },
      (error: unknown) => {
        if (error instanceof ScreenerError) return error.response;
        throw error;
      },
    );
  }
}
