/**
 * Requests candles of any market. For the average price of the exchanges, the candles come from the server or are
 * calculated on the device.
 */
import { T } from '../../foundation/i18n';
import { net } from '../../foundation/net';
import { QZ } from '../../foundation/qz';
import { sleep } from '../../foundation/time/waiting';
import { fetchAverageCandlesFromExchanges, type OnFirstCandles } from './device-candles';
import { AVERAGE_EXCHANGE, parseMarketKey } from '../exchanges/exchanges';
import { parseMexcTimeframe, getFixedTimeframeLengthMs } from '../bars/intervals';
import { fetchExchangeCandles } from '../exchanges/one-exchange';
import { getServerErrorCode, isServerBusyError, pauseServerAverage, canRequestServerAverages } from './server-average';
import type { Candles, MarketKey } from '../types';
import { splitTimeRange, fetchCandlesInWindows, type TimeRange } from '../bars/paged-candles';

export interface CandleOptions {
  /** Whether the request is background work, for which no user is waiting. */
  bg?: boolean;
  /**
   * Called with one exchange's candles while the average is still being calculated on the device, so that a chart can
   * draw them early.
   */
  onFirst?: OnFirstCandles;
}

const HEAD_START_MS = 2500;
const CANDLES_A_REQUEST = 2500;
const REQUESTS_AT_ONCE = 3;
const BACKGROUND_AGE_MS = 45_000;
const BUSY_WAITS_MS = [1500, 3000, 4500];

/**
 * Whether a request for candles failed only because of the requested pair, so that the server can still be asked for
 * other pairs. Either the server refuses the pair, or the server's data sources failed for it.
 */
function isPairError(error: unknown): boolean {
  return getServerErrorCode(error) === 'bad_symbol' || getServerErrorCode(error) === 'source';
}

function fetchServerCandles(
  pair: string,
  timeframe: string,
  range: TimeRange,
  length: number,
  age?: number,
): Promise<Candles> {
  const server = QZ.server;
  if (!server) return Promise.reject(new Error(T('Нет соединения')));
  const ask = async ({ from, to }: TimeRange): Promise<Candles> => {
    const rows = await server.avgCandles(pair, timeframe, Math.floor(from), Math.floor(to), age);
    return rows.map(([t, o, h, l, c, v, sources]) => ({ t, o, h, l, c, v, sources }));
  };
  const windows = splitTimeRange(range, CANDLES_A_REQUEST * length);
  return fetchCandlesInWindows(
    range,
    windows,
    age === undefined ? REQUESTS_AT_ONCE : 1,
    ask,
    (error) => getServerErrorCode(error) === 'source',
  );
}

/**
 * Requests candles for background work. A request to a busy server is repeated after a pause. If the server stays busy,
 * refuses the pair or can't get its candles, the error is thrown. After any other error the exchanges are requested
 * instead.
 */
async function fetchBackgroundCandles(
  pair: string,
  timeframe: string,
  range: TimeRange,
  length: number,
): Promise<Candles> {
  for (const wait of [...BUSY_WAITS_MS, null]) {
    try {
      return await fetchServerCandles(pair, timeframe, range, length, BACKGROUND_AGE_MS);
    } catch (error) {
      if (isPairError(error) || (isServerBusyError(error) && wait === null)) throw error;
      if (!isServerBusyError(error)) {
        pauseServerAverage(error);
        break;
      }
      await sleep(wait ?? 0);
    }
  }
  return fetchAverageCandlesFromExchanges(pair, timeframe, range, { quiet: true });
}

/** Replaces the server's English message by a translated one, because a chart shows it to the user. */
function translateRefusal(refusal: unknown): unknown {
  return Object.assign(new Error(T('Нет доступных сопоставимых котировок')), { code: getServerErrorCode(refusal) });
}

/**
 * Requests candles from the server. If the server fails or is slow, the device usually requests the exchanges too, and
 * the first success is returned.
 */
function fetchFastestCandles(
  pair: string,
  timeframe: string,
  range: TimeRange,
  length: number,
  onFirst?: OnFirstCandles,
): Promise<Candles> {
  return new Promise((answer, fail) => {
    const failures: unknown[] = [];
    let isPending = true;
    let isDeviceRequested = false;
    const win = (candles: Candles) => {
      isPending = false;
      clearTimeout(headStart);
      answer(candles);
    };
    const lose = (error: unknown) => {
      if (failures.push(error) === 2) fail(failures[0] as Error);
    };
    const askDevice = () => {
      clearTimeout(headStart);
      if (isDeviceRequested || !isPending) return;
      isDeviceRequested = true;
      fetchAverageCandlesFromExchanges(pair, timeframe, range, {
        onFirst: (candles) => isPending && onFirst?.(candles),
      }).then(win, lose);
    };
    // When the server limits this page's requests, requests to eight exchanges through it would only delay those that
    // are waiting.
    const headStart = setTimeout(() => net.isCrowded() || askDevice(), HEAD_START_MS);
    fetchServerCandles(pair, timeframe, range, length).then(win, (error: unknown) => {
      if (!isServerBusyError(error) && !isPairError(error)) pauseServerAverage(error);
      lose(isPairError(error) ? translateRefusal(error) : error);
      askDevice();
    });
  });
}

/** Requests the candles of a market that begin at or after `from` and before `to`. Without `to`, the range ends now. */
export async function fetchMarketCandles(
  marketKey: MarketKey,
  timeframe: string,
  from: number,
  to?: number | null,
  { bg, onFirst }: CandleOptions = {},
): Promise<Candles> {
  const market = parseMarketKey(marketKey);
  const range = { from, to: to ?? Date.now() + 1 };
  if (market.ex !== AVERAGE_EXCHANGE) return fetchExchangeCandles(market, timeframe, range.from, range.to);
  if (!(range.from < range.to)) return [];
  const code = parseMexcTimeframe(timeframe);
  const length = getFixedTimeframeLengthMs(code);
  if (!length || code === '1s' || !canRequestServerAverages())
    return fetchAverageCandlesFromExchanges(market.sym, timeframe, range, bg ? { quiet: true } : { onFirst });
  return bg
    ? fetchBackgroundCandles(market.sym, code, range, length)
    : fetchFastestCandles(market.sym, code, range, length, onFirst);
}
