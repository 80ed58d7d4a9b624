/**
 * Requests current quotes from TradingView's screener. It has several markets; the one in which a ticker was found is
 * stored, so that the others aren't searched again.
 */
import { isOlderThan } from '../../foundation/time/age';
import { HOUR } from '../../foundation/time/durations';
import { DATA_SOURCE_HOSTS } from '../../foundation/network/hosts';
import { getValueAtPath } from '../../foundation/type-guards';
import { parseNumber, parseText } from '../exchanges/adapters/adapter';
import { recordQuoteAndInferTradeTime } from './last-trade';
import { GLOBAL_SCREENER, SCREENER_MARKETS, createScreenerRequestBody } from './screener';
import { requestTradingView } from './tradingview';
import type { TradingViewQuote } from '../types';

const NOT_FOUND_TTL = 6 * HOUR;

/**
 * The market of TradingView's screener in which each ticker was found. A ticker that was found in the global market
 * (`GLOBAL_SCREENER`) is missing here.
 */
export const screenerMarketsByTicker: Record<string, string | undefined> = Object.create(null);
/** When each ticker was last searched in all markets without being found. */
export const notFoundTimesByTicker: Record<string, number | undefined> = Object.create(null);

type Quotes = Record<string, TradingViewQuote>;

function readQuote(ticker: string, values: unknown): TradingViewQuote | null {
  const p = parseNumber(getValueAtPath(values, 0));
  if (p === null) return null;
  const change = parseNumber(getValueAtPath(values, 1));
  return {
    p,
    ch: change === null ? null : change / 100,
    chAbs: parseNumber(getValueAtPath(values, 2)),
    name: parseText(getValueAtPath(values, 3)),
    cur: parseText(getValueAtPath(values, 4)) || 'USD',
    type: parseText(getValueAtPath(values, 5)),
    hi: parseNumber(getValueAtPath(values, 6)),
    lo: parseNumber(getValueAtPath(values, 7)),
    open: parseNumber(getValueAtPath(values, 8)),
    ts: Date.now(),
    tradedAt: recordQuoteAndInferTradeTime(ticker, [p, getValueAtPath(values, 6), getValueAtPath(values, 7)]),
  };
}

async function requestScreener(
  market: string,
  tickers: readonly string[],
): Promise<[ticker: string, quote: TradingViewQuote][]> {
  const rows = getValueAtPath(
    await requestTradingView(
      `https://${DATA_SOURCE_HOSTS.tvScan}/${market}/scan`,
      15_000,
      createScreenerRequestBody(tickers),
    ),
    'data',
  );
  if (!Array.isArray(rows)) throw new Error(`TradingView: ${market}`);
  return rows.flatMap((row) => {
    const ticker = parseText(getValueAtPath(row, 's'));
    const quote = ticker ? readQuote(ticker, getValueAtPath(row, 'd')) : null;
    return quote ? [[ticker, quote] as [string, TradingViewQuote]] : [];
  });
}

/**
 * Returns the quotes that were found, by ticker. Never fails: if a request fails, its quotes are missing from the
 * result.
 */
export async function fetchQuotesFromTradingView(list: readonly string[]): Promise<Quotes> {
  const tickers = [...new Set(list.filter(Boolean))];
  const found: Quotes = Object.create(null);
  if (tickers.length === 0) return found;
  let failed = false;
  const ask = async (market: string, wanted: readonly string[]): Promise<string[]> => {
    try {
      const answers = await requestScreener(market, wanted);
      for (const [ticker, quote] of answers) found[ticker] = quote;
      return answers.map(([ticker]) => ticker);
    } catch {
      failed = true;
      return [];
    }
  };

  const likely = new Set(tickers.map((ticker) => screenerMarketsByTicker[ticker] ?? GLOBAL_SCREENER));
  await Promise.all(
    [...likely].map((market) =>
      ask(
        market,
        tickers.filter((ticker) => (screenerMarketsByTicker[ticker] ?? GLOBAL_SCREENER) === market),
      ),
    ),
  );
  if (failed && Object.keys(found).length === 0) return found;
  for (const ticker of Object.keys(found)) delete notFoundTimesByTicker[ticker];

  const sought = tickers.filter(
    (ticker) => !(ticker in found) && isOlderThan(notFoundTimesByTicker[ticker], NOT_FOUND_TTL),
  );
  for (const market of SCREENER_MARKETS) {
    const wanted = sought.filter((ticker) => !(ticker in found));
    if (wanted.length === 0) break;
    for (const ticker of await ask(market, wanted)) {
      screenerMarketsByTicker[ticker] = market;
      delete notFoundTimesByTicker[ticker];
    }
  }
  if (!failed) for (const ticker of sought) if (!(ticker in found)) notFoundTimesByTicker[ticker] = Date.now();
  return found;
}
