/**
 * Calculates the table of price changes and of the relative strength index (RSI) over many periods, from the current
 * prices and the newest candles in the archive.
 */
import { DAY, HOUR, MINUTE, SECOND } from '../../foundation/time/durations';
import { QZ } from '../../foundation/qz';
import { candleArchive } from './device-archive';
import { buildMarketKey } from '../exchanges/exchanges';
import { getLastUsedCandleFeed, isTradingViewInstrument, YAHOO_FEED_PREFIX } from './instruments';
import { aggregateCandles, findFirstRowIndexFrom, type StoredCandleRow } from '../bars/candle-rows';
import { getCandleStart, TIMEFRAMES, type BaseTimeframe } from '../bars/timeframes';
import type { Instrument, InstrumentKey, Timeframe } from '../types';

/**
 * The periods of the table of price changes, with their lengths in milliseconds. MTF stands for "multiple timeframes".
 */
export const PRICE_CHANGE_PERIODS = [
  ['1m', MINUTE],
  ['5m', 5 * MINUTE],
  ['15m', 15 * MINUTE],
  ['1h', HOUR],
  ['4h', 4 * HOUR],
  ['1D', DAY],
  ['1W', 7 * DAY],
  ['M1', 30 * DAY],
  ['M3', 91 * DAY],
  ['Y1', 365 * DAY],
  ['Y4', 1461 * DAY],
] as const satisfies readonly (readonly [Timeframe, number])[];

export type PriceChangePeriod = (typeof PRICE_CHANGE_PERIODS)[number][0];

/** The periods that the table of price changes shows until the user chooses others. */
export const DEFAULT_PRICE_CHANGE_PERIODS: readonly PriceChangePeriod[] = ['1m', '5m', '15m', '1h', '4h', '1D', '1W'];

export interface PriceChanges {
  p: number | null;
  /** The price change over each period as a fraction; null if the archive doesn't reach back that far. */
  ch: Partial<Record<PriceChangePeriod, number | null>>;
  rsi: Partial<Record<PriceChangePeriod, number | null>>;
  ts: number;
}

/** A price and the time from which it dates. The time is 0 if it is unknown. */
export interface TimedPrice {
  p: number;
  ts: number;
}

function createTimedPrice(p: number | null | undefined, ts = 0): TimedPrice | null {
  return p ? { p, ts } : null;
}

/**
 * A feed's quote is ignored if it is older than the instrument's newest quote by more than this. Feeds are requested
 * every 30 seconds, so a feed may miss one request.
 */
const MAX_FEED_LAG = 45 * SECOND;

/**
 * Returns the market's current price, or null if it is unknown. The price is in dollars for an instrument of an
 * exchange, and in the instrument's own currency for one of TradingView.
 */
export function getInstrumentQuote(inst: Instrument): TimedPrice | null {
  const app = QZ.app;
  if (!app) return null;
  if (!isTradingViewInstrument(inst)) {
    const quote = app.quotes[buildMarketKey(inst.src, inst.sym)];
    return createTimedPrice(quote?.p, quote?.ts);
  }
  // The feed of the candles comes first, so that price and candles have the same source. Yahoo comes last, because it
  // is requested only while the others are unreachable. A feed that isn't requested any more has an old price, which is
  // skipped.
  const own = getLastUsedCandleFeed(inst);
  const yahoo = inst.yf && YAHOO_FEED_PREFIX + inst.yf;
  const feeds = [own?.startsWith(YAHOO_FEED_PREFIX) ? null : own, inst.sym, ...(inst.alt ?? []), yahoo];
  const quotes = feeds.flatMap((feed) => (feed && app.tvq[feed]?.p ? [app.tvq[feed]] : []));
  const newest = Math.max(...quotes.map(({ ts }) => ts));
  const quote = quotes.find(({ ts }) => ts >= newest - MAX_FEED_LAG);
  return createTimedPrice(quote?.p, quote?.tradedAt);
}

/**
 * Returns the market's current price. If it is unknown, returns the last price that the app has for the asset in the
 * diary.
 */
export function getQuoteOrAssetPrice(inst: Instrument): TimedPrice | null {
  const entry = inst.assetId ? QZ.app?.prices[inst.assetId] : undefined;
  return (
    getInstrumentQuote(inst) ??
    createTimedPrice((isTradingViewInstrument(inst) && entry?.native) || entry?.p, entry?.ts)
  );
}

/**
 * Returns the market's current price. If it is unknown, returns the last price that the app has for the asset in the
 * diary, or null if there is none.
 */
export function getLivePrice(inst: Instrument): number | null {
  return getQuoteOrAssetPrice(inst)?.p ?? null;
}

/** Wilder's relative strength index over `period` candles. Null when there are too few closes. */
export function calculateRsi(closes: readonly number[], period = 14): number | null {
  if (closes.length < period + 1) return null;
  let gain = 0;
  let loss = 0;
  for (let i = 1; i < closes.length; i++) {
    const step = (closes[i] ?? 0) - (closes[i - 1] ?? 0);
    const rise = Math.max(0, step);
    const fall = Math.max(0, -step);
    if (i <= period) {
      gain += rise / period;
      loss += fall / period;
    } else {
      gain = (gain * (period - 1) + rise) / period;
      loss = (loss * (period - 1) + fall) / period;
    }
  }
  if (loss === 0) return gain === 0 ? 50 : 100;
  return 100 - 100 / (1 + gain / loss);
}

type NewestRows = Readonly<Record<BaseTimeframe, readonly StoredCandleRow[]>>;

/** Returns the close of the newest candle that ended at or before a moment. */
function getLastCloseBy(rows: readonly StoredCandleRow[], base: BaseTimeframe, t: number): number | null {
  return rows[findFirstRowIndexFrom(rows, t - TIMEFRAMES[base].ms + 1) - 1]?.[4] ?? null;
}

function getPriceBeforePeriod(tails: NewestRows, period: number, now: number): number | null {
  const then = now - period;
  const reaches = (base: BaseTimeframe): boolean => (tails[base][0]?.[0] ?? Infinity) <= then;
  if (period <= DAY && reaches('1m')) return getLastCloseBy(tails['1m'], '1m', then);
  if (reaches('1h')) return getLastCloseBy(tails['1h'], '1h', then);
  if (period >= DAY && reaches('1D')) return getLastCloseBy(tails['1D'], '1D', then);
  return null;
}

const RSI_ROWS = 4000;
const RSI_CANDLES = 120;

function calculatePeriodRsi(
  inst: Instrument,
  code: PriceChangePeriod,
  period: number,
  tails: NewestRows,
  price: number,
  now: number,
): number | null {
  const base = period < HOUR ? '1m' : period < DAY ? '1h' : '1D';
  const rows = tails[base].slice(
    -Math.min(RSI_ROWS, Math.ceil(((RSI_CANDLES + 2) * period) / TIMEFRAMES[base].ms) + 2),
  );
  const closes = aggregateCandles(rows, code);
  const last = closes.at(-1);
  if (last && (last.t === getCandleStart(now, code) || isTradingViewInstrument(inst))) last.c = price;
  else closes.push({ t: getCandleStart(now, code), o: price, h: price, l: price, c: price, v: null });
  return calculateRsi(closes.slice(-RSI_CANDLES).map(({ c }) => c));
}

const cachedChanges = new Map<InstrumentKey, { signature: string; row: PriceChanges }>();

export function calculatePriceChangeFractions(inst: Instrument, withRsi = false): PriceChanges {
  const now = Date.now();
  const tails: NewestRows = {
    '1m': candleArchive.getNewestRows(inst.key, '1m'),
    '1h': candleArchive.getNewestRows(inst.key, '1h'),
    '1D': candleArchive.getNewestRows(inst.key, '1D'),
  };
  const p = getLivePrice(inst) ?? tails['1m'].at(-1)?.[4] ?? tails['1h'].at(-1)?.[4] ?? null;
  const signature = [
    p,
    tails['1m'].length,
    tails['1m'].at(-1)?.[0],
    tails['1h'].length,
    tails['1D'].length,
    Math.floor(now / MINUTE),
    withRsi,
  ].join(' ');
  const known = cachedChanges.get(inst.key);
  if (known?.signature === signature) return known.row;
  const row: PriceChanges = { p, ch: {}, rsi: {}, ts: now };
  cachedChanges.set(inst.key, { signature, row });
  if (p === null) return row;
  for (const [code, period] of PRICE_CHANGE_PERIODS) {
    const then = getPriceBeforePeriod(tails, period, now);
    row.ch[code] = then ? p / then - 1 : null;
    if (withRsi) row.rsi[code] = calculatePeriodRsi(inst, code, period, tails, p, now);
  }
  return row;
}
