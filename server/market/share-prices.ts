/**
 * Share prices for all open pages. Each asks TradingView's screener for its own list, four times a minute, but the lists
 * name mostly the same tickers. So what was told of a ticker a moment ago is told again, and what is missing is asked for
 * in one question for everybody.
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
/** In a moment the lists of several pages come together, and then the source has its rest. */
const GATHERED_MS = 20;
const REST_MS = SECOND;
const TICKERS_A_QUESTION = 300;
/** What one address may add to everybody's questions in a minute. */
const NEW_OF_ONE = 3000;

interface Row {
  s: string;
}

/** The source has answered, but no prices. */
class Refused extends Error {
  constructor(readonly answer: SourceResponse) {
    super(`The screener: HTTP ${answer.status}`);
  }
}

/** One market of the screener. */
class Market {
  /** Null for a ticker that it doesn't know. */
  private readonly rows = new AsyncCache<Row | null>(KEPT_MS, ROWS_HELD);
  private next: { tickers: string[]; rows: Promise<ReadonlyMap<string, Row>> } | undefined;
  private rested = Promise.resolve();

  constructor(
    private readonly url: string,
    private readonly source: FetchSource,
  ) {}

  /** `added`: how many of them had to be asked for. */
  of(tickers: readonly string[]): { rows: Promise<Row[]>; added: number } {
    let added = 0;
    const asking = tickers.map((ticker) =>
      this.rows.get(ticker, () => {
        added++;
        return this.gather(ticker);
      }),
    );
    return { rows: Promise.all(asking).then((rows) => rows.filter((row) => row !== null)), added };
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

/** The app's own question, before and after its tickers. */
const [BEGINNING = '', END = ''] = JSON.stringify(buildScreenerQuery(['?'])).split('"?"');
/** An exchange and a symbol. The source may refuse a whole question for a stranger's nonsense in it. */
const TICKER = String.raw`"[A-Z\d_]{1,20}:[\w.!&/+'-]{1,40}"`;
const TICKERS = new RegExp(`^${TICKER}(?:,${TICKER}){0,${TICKERS_A_QUESTION - 1}}$`);

/**
 * The tickers of that question; none of any other, nor of one that would be several to the source. Only then is it parsed:
 * a stranger's may have thousands of fields, which take long.
 */
function tickersOf(body: string): readonly string[] {
  const list = body.slice(BEGINNING.length, -END.length);
  if (body !== BEGINNING + list + END || !TICKERS.test(list)) return [];
  return (parseJson(`[${list}]`) as string[] | null) ?? [];
}

export class SharePriceCache {
  private readonly markets: ReadonlyMap<string, Market>;
  private readonly added = new RateLimiter(NEW_OF_ONE, MINUTE);

  constructor(source: FetchSource) {
    const urls = [GLOBAL_SCREENER, ...MARKETS].map((market) => `https://${HOSTS.tvScan}/${market}/scan`);
    this.markets = new Map(urls.map((url) => [url, new Market(url, source)]));
  }

  /** Undefined for a question of another kind, and of somebody who adds too much to those for everybody: he asks for himself. */
  answer(url: string, body: string, guest: string): Promise<SourceResponse> | undefined {
    const market = this.markets.get(url);
    const tickers = market ? tickersOf(body) : [];
    if (!market || tickers.length === 0 || this.added.isLimitReached(guest)) return undefined;
    const { rows, added } = market.of(tickers);
    if (added > 0) this.added.add(guest, added);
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
