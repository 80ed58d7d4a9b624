/**
 * Requests candles from their sources: the app's server, the exchanges and their average price, and for shares
 * TradingView through the Android host, or Yahoo Finance when TradingView can't be used.
 */
import { DAY, HOUR, MINUTE } from '../../foundation/time/durations';
import { T } from '../../foundation/i18n';
import { native } from '../../foundation/native';
import { QZ } from '../../foundation/qz';
import { ex, type CandleOptions } from '../ex';
import { getCommonPairSymbol, AVERAGE_EXCHANGE, DEFAULT_EXCHANGE, buildMarketKey } from '../exchanges/exchanges';
import { getLastUsedCandleFeed, isTradingViewInstrument, TRADINGVIEW, YAHOO_FEED_PREFIX } from './instruments';
import {
  aggregateCandles,
  copyPartialFlag,
  toCandle,
  toCandleRow,
  parseVolume,
  type StoredCandleRow,
} from '../bars/candle-rows';
import { ticks } from '../ticks';
import {
  getCandleStart,
  EARLIEST_CANDLE_TIME,
  getTimeframeLengthMs,
  TIMEFRAMES,
  type ChartTimeframe,
} from '../bars/timeframes';
import { AndroidAppRequiredError } from '../shares/history';
import { tv } from '../shares/tv';
import type { Candle, CandleRow, Candles, Instrument, ShareSplit } from '../types';
import { YahooSymbolNotFoundError, yahoo } from '../shares/yahoo';

/**
 * `partial`: a part of the range failed, so a gap doesn't mean that nothing was traded. `alone`: all rows come from a
 * single exchange, where the pair's name may mean another coin. `splits`: the share's splits, when the source reports
 * them.
 */
export type SourceCandleRows = CandleRow[] & { partial?: true; alone?: true; splits?: ShareSplit[] };

export interface DirectCandleOptions {
  /**
   * Whether to return also bars from before the range. Charts need them when the market was closed during most of the
   * range.
   */
  loose?: boolean;
  onFirst?: CandleOptions['onFirst'];
}

/** The most candles that the server returns in one response. */
const SERVER_LIMIT = 5000;
const SERVER_SYMBOL = /^(?=.{2,25}$)[A-Z0-9]+(\([A-Z0-9]+\)[A-Z0-9]*)?$/;

/** Requests candles of the default exchange from the app's server. Null when the server can't deliver the range. */
async function fetchServerCandleRows(
  inst: Instrument,
  tf: ChartTimeframe,
  from: number,
  to: number,
): Promise<SourceCandleRows | null> {
  const server = QZ.server;
  if (inst.src !== DEFAULT_EXCHANGE || !server?.enabled()) return null;
  const features = server.featuresNow();
  if (!features) void server.features().catch(() => null);
  const count = Math.ceil((to - from) / getTimeframeLengthMs(tf)) + 2;
  if (!features?.candles || count > SERVER_LIMIT || !SERVER_SYMBOL.test(inst.sym)) return null;
  try {
    const rows = (await server.candles(inst.sym, tf, from, to, count)).filter(([t]) => t >= from && t < to);
    return rows.length > 0 ? rows : null;
  } catch {
    return null;
  }
}

function createFirstCandlesListener(
  onFirst: CandleOptions['onFirst'],
  from: number,
  to: number,
): CandleOptions['onFirst'] {
  return (
    onFirst &&
    ((candles) => {
      onFirst(
        candles.filter(({ t }) => t >= from && t < to).map((candle) => ({ ...candle, v: parseVolume(candle.v) })),
      );
    })
  );
}

export async function fetchExchangeCandleRows(
  inst: Instrument,
  tf: ChartTimeframe,
  from: number,
  to: number,
  options: CandleOptions = {},
): Promise<SourceCandleRows> {
  const kept = await fetchServerCandleRows(inst, tf, from, to);
  if (kept) return kept;
  const exchangeOptions: CandleOptions = {};
  if (options.bg) exchangeOptions.bg = true;
  const onFirst = createFirstCandlesListener(options.onFirst, from, to);
  if (onFirst) exchangeOptions.onFirst = onFirst;
  const candles = await ex.klinesRange(buildMarketKey(inst.src, inst.sym), tf, from, to, exchangeOptions);
  const rows = copyPartialFlag<SourceCandleRows>(candles.map(toCandleRow), candles);
  if (candles.length > 0 && candles.every(({ sources }) => sources === 1)) rows.alone = true;
  return rows;
}

/**
 * Requests the candles of an exchange, or those of the exchanges' average price when the exchange refuses the user's
 * region.
 */
async function fetchExchangeOrAverageRows(
  inst: Instrument,
  tf: ChartTimeframe,
  from: number,
  to: number,
  options: CandleOptions = {},
): Promise<SourceCandleRows> {
  const pair =
    inst.src === AVERAGE_EXCHANGE || inst.src === DEFAULT_EXCHANGE ? null : getCommonPairSymbol(inst.src, inst.sym);
  const average = (sym: string): Promise<SourceCandleRows> => {
    inst.fallback = AVERAGE_EXCHANGE;
    return fetchExchangeCandleRows(
      { src: AVERAGE_EXCHANGE, sym, key: `${AVERAGE_EXCHANGE}:${sym}` },
      tf,
      from,
      to,
      options,
    );
  };
  if (pair && ex.blocked(inst.src)) return average(pair);
  try {
    const rows = await fetchExchangeCandleRows(inst, tf, from, to, options);
    delete inst.fallback;
    return rows;
  } catch (error) {
    if (!ex.geoErr(error)) throw error;
    ex.block(inst.src);
    if (!pair) throw error;
    return average(pair);
  }
}

/**
 * Builds the candles of a share from rows of the archive or of a data source, so that both have the same times. An
 * hourly candle begins when the exchange's session does, for example at half past. All others begin as at crypto
 * exchanges.
 */
export function buildShareCandles(rows: readonly StoredCandleRow[], tf: ChartTimeframe): Candle[] {
  if (tf !== '1h') return aggregateCandles(rows, tf);
  // Yahoo Finance adds a row with the time of the last trade, such as 14:06:07. The archive has one from each of its
  // updates. These rows aren't hours of their own.
  return rows.filter(([t]) => t % (5 * MINUTE) === 0).map(toCandle);
}

/** Requests the last `bars` bars, because TradingView counts bars back from now. */
async function fetchTradingViewFeed(feed: string, tf: ChartTimeframe, bars: number): Promise<SourceCandleRows> {
  // TradingView's four-hour bars begin with the session, unlike those of the archive, which are built from hourly ones.
  const job = tf === '4h' ? { tf: '1h', bars: 4 * bars } : { tf, bars };
  const { h: answer } = await tv.history([{ key: 'h', sym: feed, ...job }]);
  if (!answer || 'error' in answer) throw new Error(answer?.error || 'TradingView');
  const rows = answer.map(([t, o, h, l, c]): CandleRow => [t, o, h, l, c, null]);
  if (tf !== '4h') return rows;
  // If there are older hours that weren't requested, the first candle may lack some of its own.
  const hasOlderHours = rows.length >= job.bars;
  return aggregateCandles(rows, tf)
    .slice(hasOlderHours ? 1 : 0)
    .map(toCandleRow);
}

/**
 * Returns how many milliseconds before the requested period a download of candles must begin. The extra days are needed
 * because the market may have been closed for a few days, and the response must include some trading hours.
 */
function getLookBackBeforeClosure(tf: ChartTimeframe): number {
  return getTimeframeLengthMs(tf) <= MINUTE ? 4 * DAY : 6 * DAY;
}

async function fetchYahooCandleRows(
  symbol: string,
  tf: ChartTimeframe,
  from: number,
  to: number,
  loose: boolean,
): Promise<SourceCandleRows> {
  const start = loose && getTimeframeLengthMs(tf) < DAY ? from - getLookBackBeforeClosure(tf) : from;
  const rows = await yahoo.history(symbol, tf === '4h' ? '1h' : tf, start, to);
  return tf === '4h' ? copyPartialFlag<SourceCandleRows>(aggregateCandles(rows, tf).map(toCandleRow), rows) : rows;
}

export async function fetchTradingViewOrYahooCandleRows(
  inst: Instrument,
  tf: ChartTimeframe,
  from: number,
  to: number,
  includesBarsBeforeRange = false,
): Promise<SourceCandleRows> {
  let failure: unknown = native.available ? new Error('TradingView') : new AndroidAppRequiredError();
  if (native.available) {
    const last = getLastUsedCandleFeed(inst);
    const feeds = new Set([last, inst.sym, ...(inst.alt ?? [])]);
    const end = includesBarsBeforeRange ? Math.max(to, Date.now()) : to;
    const bars = Math.ceil((end - from) / getTimeframeLengthMs(tf)) + 2;
    for (const feed of feeds) {
      if (!feed || feed === TRADINGVIEW || feed.startsWith(YAHOO_FEED_PREFIX)) continue;
      try {
        const rows = await fetchTradingViewFeed(feed, tf, bars);
        if (rows.length === 0) continue;
        inst.via = feed;
        return includesBarsBeforeRange ? rows : rows.filter(([t]) => t >= from - getTimeframeLengthMs(tf));
      } catch (error) {
        failure = error;
      }
    }
  }
  if (!inst.yf) throw failure;
  const rows = await fetchYahooCandleRows(inst.yf, tf, from, to, includesBarsBeforeRange).catch((error: unknown) => {
    throw error instanceof YahooSymbolNotFoundError ? failure : error;
  });
  inst.via = YAHOO_FEED_PREFIX + yahoo.nameOf(inst.yf);
  return rows;
}

/**
 * Returns the splits of a share. TradingView doesn't report them, so they are requested from Yahoo Finance. Undefined
 * when that request fails; an empty list for a share that Yahoo Finance doesn't list, such as one in Moscow.
 */
export async function fetchShareSplits(
  inst: Instrument,
  candleRows: SourceCandleRows,
  from: number,
): Promise<readonly ShareSplit[] | undefined> {
  if (candleRows.splits || !inst.yf || inst.via?.startsWith(YAHOO_FEED_PREFIX)) return candleRows.splits ?? [];
  return yahoo.history(inst.yf, '1D', from).then(
    ({ splits = [] }) => splits,
    (error: unknown) => (error instanceof YahooSymbolNotFoundError ? [] : undefined),
  );
}

/**
 * Returns one-second candles of at most the last hour before `to`. If no exchange returns any, they are made from the
 * pair's latest trades.
 */
async function loadSecondCandles(inst: Instrument, from: number, to: number): Promise<Candle[]> {
  if (!ticks.supports(inst)) throw new Error(T('Секунды есть у пар криптовалют к USDT'));
  const start = Math.max(Math.floor(from / 1000) * 1000, to - HOUR);
  const candles = await ticks.seconds(inst.sym, start, to).catch(() => []);
  return candles.length > 0 ? candles : ticks.timeBars(await ticks.history(inst.sym), 1000);
}

/** Requests candles from the source without reading or writing the archive. */
export async function fetchCandlesFromSource(
  inst: Instrument,
  tf: ChartTimeframe,
  from: number,
  to: number = Date.now() + 1,
  options: DirectCandleOptions = {},
): Promise<Candles> {
  if (tf === '1s') return loadSecondCandles(inst, from, to);
  if (TIMEFRAMES[tf].cal) {
    const start = Math.max(EARLIEST_CANDLE_TIME, getCandleStart(from, tf));
    if (start >= to) return [];
    const days = await fetchCandlesFromSource(inst, '1D', start, to);
    const built = aggregateCandles(days.map(toCandleRow), tf).filter(
      ({ t }) => t >= from - getTimeframeLengthMs(tf) && t < to,
    );
    return copyPartialFlag<Candles>(built, days);
  }
  const rows = isTradingViewInstrument(inst)
    ? await fetchTradingViewOrYahooCandleRows(inst, tf, from, to, options.loose)
    : await fetchExchangeOrAverageRows(inst, tf, from, to, options);
  const wanted = rows.filter(([t]) => t < to);
  const built = isTradingViewInstrument(inst) ? buildShareCandles(wanted, tf) : wanted.map(toCandle);
  return copyPartialFlag<Candles>(built, rows);
}
