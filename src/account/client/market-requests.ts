/**
 * Requests to the app's server for prices, candles and exchange rates, and for the price alerts that the server checks.
 */
import { isFiniteNumber } from '../../foundation/type-guards';
import { requestWithSession, requestAppServer, appendQuery } from './requests';

/**
 * A price that the server has averaged over exchanges. Each entry of `v` is [exchange, exchange symbol, price, included
 * in the average].
 */
export interface AveragedQuote {
  p: number;
  open?: number | null;
  ch24?: number | null;
  v?: [string, string, number, boolean][];
  f?: string[];
}

type CandleRow = [t: number, o: number, h: number, l: number, c: number, v: number | null];
type AveragedCandleRow = [...CandleRow, sources: number];

async function requestMarketData<Answer>(path: string, timeout: number): Promise<Partial<Answer>> {
  const response = await requestAppServer('GET', path, null, { timeout, isPublic: true });
  return response !== null && typeof response === 'object' ? response : {};
}

/** Rounds the start or end of a requested period down to whole milliseconds. Returns null if it is undefined or 0. */
function toWholeMilliseconds(ms: number | undefined): number | null {
  return ms ? Math.floor(ms) : null;
}

function parseVolume(given: unknown): number | null {
  const v = typeof given === 'string' && given.trim() !== '' ? Number(given) : given;
  return isFiniteNumber(v) && v >= 0 ? v : null;
}

async function avgQuotes(pairs: string[]): Promise<Record<string, AveragedQuote | undefined>> {
  const path = appendQuery('/avg/quotes', { s: pairs.join(',') });
  const { quotes } = await requestMarketData<{ quotes: Record<string, AveragedQuote> }>(path, 9000);
  return Object.assign(Object.create(null), quotes);
}

async function avgCandles(
  pair: string,
  timeframe: string,
  from: number,
  to: number,
  maxAge?: number,
): Promise<AveragedCandleRow[]> {
  const path = appendQuery('/avg/candles', {
    s: pair,
    tf: timeframe,
    from: toWholeMilliseconds(from),
    to: toWholeMilliseconds(to),
    age: maxAge,
  });
  return (await requestMarketData<{ candles: AveragedCandleRow[] }>(path, maxAge ? 20_000 : 12_000)).candles ?? [];
}

async function candles(
  symbol: string,
  timeframe: string,
  from?: number,
  to?: number,
  limit = 1000,
): Promise<CandleRow[]> {
  const path = appendQuery('/candles', {
    s: symbol,
    tf: timeframe,
    from: toWholeMilliseconds(from),
    to: toWholeMilliseconds(to),
    limit,
  });
  const rows = (await requestMarketData<{ candles: unknown[][] }>(path, 12_000)).candles ?? [];
  return rows.map(([t, o, h, l, c, v]) => [Number(t), Number(o), Number(h), Number(l), Number(c), parseVolume(v)]);
}

export const marketRequests = {
  avgQuotes,
  avgCandles,
  candles,
  fxBanks: (currency?: string): Promise<unknown> =>
    requestMarketData(appendQuery('/fx/banks', { cur: currency }), 12_000),
  fxRate: (bank: number | string): Promise<unknown> => requestMarketData(appendQuery('/fx/rate', { bank }), 12_000),
  /** Replaces all alert rules that the server checks for this account. */
  setAlertRules: (rules: readonly object[]): Promise<unknown> => requestWithSession('PUT', '/alerts', { rules }),
  alertEvents: (since?: number): Promise<unknown> =>
    requestWithSession('GET', `/alerts/events?since=${Number(since) || 0}`),
};
