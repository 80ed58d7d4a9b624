/**
 * Caches share prices for all open pages. Each page requests its own list from TradingView's screener four times a
 * minute, but the lists have mostly the same tickers. So recent prices are reused, and the missing ones are requested
 * together.
 */
import { HOSTS } from '../../src/foundation/network/hosts';
import { parseJson } from '../../src/foundation/storage/parse-json';
import { MINUTE, SECOND } from '../../src/foundation/time/durations';
import { pause } from '../../src/foundation/time/waiting';
import { valueAtPath } from '../../src/foundation/type-guards';
import {
  TRADINGVIEW_FORM_HEADERS,
  GLOBAL_SCREENER,
  MARKETS,
  buildScreenerQuery,
} from '../../src/market/shares/screener';
import type { FetchSource, SourceResponse } from '../outside/source';
import { AsyncCache } from '../async-cache';
import { RateLimiter } from '../requests/kit/rate-limiter';
import { runDetached } from '../requests/waiting/work';

const KEPT_MS = 5 * SECOND;
const ROWS_HELD = 5000;
/** How long requests are collected before they are sent together, and the time between two such requests. */
const GATHERED_MS = 20;
const REST_MS = SECOND;
const TICKERS_A_QUESTION = 300;
/** How many uncached tickers one client may request per minute. */
const NEW_OF_ONE = 3000;

interface Row {
  s: string;
}

/** The data source has responded, but without prices. */
class Refused extends Error {
  constructor(readonly answer: SourceResponse) {
    super(`The screener: HTTP ${answer.status}`);
  }
}

/** The share prices of one market of the screener. */
class Market {
  /** The latest prices; null for a ticker that the screener doesn't know. */
  private readonly rows = new AsyncCache<Row | null>(KEPT_MS, ROWS_HELD);
  private next: { tickers: string[]; rows: Promise<ReadonlyMap<string, Row>> } | undefined;
  private rested = Promise.resolve();

  constructor(
    private readonly url: string,
    private readonly source: FetchSource,
  ) {}

  /** Returns the prices of the tickers. `added` is the number of tickers that weren't cached. */
  of(tickers: readonly string[]): { rows: Promise<Row[]>; added: number } {
    let added = 0;
    const rowPromises = tickers.map((ticker) =>
      this.rows.get(ticker, () => {
        added++;
        return this.gather(ticker);
      }),
    );
    return { rows: Promise.all(rowPromises).then((rows) => rows.filter((row) => row !== null)), added };
  }

  private async gather(ticker: string): Promise<Row | null> {
    this.next ??= runDetached(() => this.nextQuestion());
    this.next.tickers.push(ticker);
    return (await this.next.rows).get(ticker) ?? null;
  }

  private nextQuestion() {
    const tickers: string[] = [];
    const rows = Promise.all([pause(GATHERED_MS), this.rested]).then(() => {
      this.next = undefined;
      this.rested = pause(REST_MS);
      return this.ask(tickers);
    });
    return { tickers, rows };
  }

  private async ask(tickers: readonly string[]): Promise<ReadonlyMap<string, Row>> {
    const parts: Promise<Row[]>[] = [];
    for (let first = 0; first < tickers.length; first += TICKERS_A_QUESTION) {
      parts.push(this.askPart(tickers.slice(first, first + TICKERS_A_QUESTION)));
    }
    return new Map((await Promise.all(parts)).flat().map((row) => [row.s, row]));
  }

  private async askPart(tickers: readonly string[]): Promise<Row[]> {
    const body = JSON.stringify(buildScreenerQuery(tickers));
    const answer = await this.source({ method: 'POST', url: this.url, headers: TRADINGVIEW_FORM_HEADERS, body });
    const rows = answer.status === 200 ? valueAtPath(parseJson(answer.body.toString()), 'data') : null;
    if (!Array.isArray(rows)) throw new Refused(answer);
    return rows.filter((row): row is Row => typeof valueAtPath(row, 's') === 'string');
  }
}

/** The text before and after the tickers in a request of the app. */
const [REQUEST_START = '', REQUEST_END = ''] = JSON.stringify(buildScreenerQuery(['?'])).split('"?"');
/**
 * A ticker consists of an exchange and a symbol. Others aren't accepted, because the data source might refuse the whole
 * request.
 */
const TICKER = String.raw`"[A-Z\d_]{1,20}:[\w.!&/+'-]{1,40}"`;
const TICKERS = new RegExp(`^${TICKER}(?:,${TICKER}){0,${TICKERS_A_QUESTION - 1}}$`);

/**
 * Returns the tickers of a request that has exactly the form of the app's own; otherwise an empty list. The text is
 * checked before it is parsed, because parsing a request with thousands of fields takes long.
 */
function tickersOf(body: string): readonly string[] {
  const list = body.slice(REQUEST_START.length, -REQUEST_END.length);
  if (body !== REQUEST_START + list + REQUEST_END || !TICKERS.test(list)) return [];
  return (parseJson(`[${list}]`) as string[] | null) ?? [];
}

export class SharePriceCache {
  private readonly markets: ReadonlyMap<string, Market>;
  private readonly added = new RateLimiter(NEW_OF_ONE, MINUTE);

  constructor(source: FetchSource) {
    const urls = [GLOBAL_SCREENER, ...MARKETS].map((market) => `https://${HOSTS.tvScan}/${market}/scan`);
    this.markets = new Map(urls.map((url) => [url, new Market(url, source)]));
  }

  /**
   * Returns cached prices in the form of the screener's response. Returns undefined for any other request, and for a
   * client with too many new tickers; the relay then sends the request itself.
   */
  answer(url: string, body: string, client: string): Promise<SourceResponse> | undefined {
    const market = this.markets.get(url);
    const tickers = market ? tickersOf(body) : [];
    if (!market || tickers.length === 0 || this.added.isLimitReached(client)) return undefined;
    const { rows, added } = market.of(tickers);
    if (added > 0) this.added.add(client, added);
    return rows.then(
      (data) => {
        const answer = JSON.stringify({ totalCount: data.length, data });
        return { status: 200, type: 'application/json; charset=utf-8', body: Buffer.from(answer) };
      },
      (error: unknown) => {
        if (error instanceof Refused) return error.answer;
        throw error;
      },
    );
  }
}
