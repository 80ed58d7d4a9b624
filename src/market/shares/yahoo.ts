/** Yahoo Finance in reserve, for what TradingView leaves without an answer. */
import { DAY, MINUTE, SECOND } from '../../foundation/time/durations';
import { HOSTS } from '../../foundation/network/hosts';
import { net } from '../../foundation/net';
import { QZ } from '../../foundation/qz';
import { valueAtPath, recordOrEmpty } from '../../foundation/type-guards';
import { num, text } from '../exchanges/adapters/adapter';
import { failed, pool } from '../requests/job-pool';
import { volume } from '../bars/candle-rows';
import { align, getTimeframeLength } from '../bars/timeframes';
import { normalizeMinorUnits } from './minor-units';
import { createTradingDayLookup } from './trading-day';
import type { CandleRow, ShareSplit, TvQuote } from '../types';
import { cut } from '../bars/paged-candles';

/** Yahoo's interval, the days that one request covers, and how many days back it is kept. */
const YIV: Readonly<Record<string, { code: string; days: number; back: number } | undefined>> = {
  '1m': { code: '1m', days: 7, back: 29 },
  '5m': { code: '5m', days: 59, back: 59 },
  '15m': { code: '15m', days: 59, back: 59 },
  '30m': { code: '30m', days: 59, back: 59 },
  '1h': { code: '60m', days: 700, back: 729 },
  '1D': { code: '1d', days: 100_000, back: 100_000 },
  '1W': { code: '1wk', days: 100_000, back: 100_000 },
};
const REQUESTS_AT_ONCE = 2;
/** Spans begin and end with these, so that people who ask at about one time, as at midnight, share an answer. */
const STEP = 5 * MINUTE;

type YahooQuote = TvQuote & { type: 'index'; src: 'yahoo' };
/** Every candle is in today's units; with days come the splits that changed them. */
export type YahooRows = CandleRow[] & { partial?: true; splits?: ShareSplit[] };

/** The one of several possible names that Yahoo knows. */
const knownNames = new Map<string, string>();

function namesOf(symbol: string): string[] {
  return (knownNames.get(symbol) ?? symbol).split(' ');
}

/** No name of the instrument is one of Yahoo's. */
export class UnlistedError extends Error {}

/** A symbol may be several possible names, parted by spaces. */
async function chart(symbol: string, query: string, timeoutMs: number): Promise<unknown> {
  const [name = '', ...others] = namesOf(symbol);
  const url = `https://${HOSTS.yahoo}/v8/finance/chart/${encodeURIComponent(name)}?${query}`;
  const answer = await net.request('GET', url, { Accept: 'application/json' }, '', timeoutMs);
  if (answer.status === 404) {
    knownNames.delete(symbol);
    if (others.length > 0) {
      knownNames.set(symbol, others.join(' '));
      return chart(symbol, query, timeoutMs);
    }
    throw new UnlistedError('Yahoo HTTP 404');
  }
  if (answer.status !== 200) throw new Error(`Yahoo HTTP ${answer.status}`);
  return valueAtPath(JSON.parse(answer.text ?? ''), 'chart', 'result', 0);
}

function numbers(result: unknown, name: string): unknown[] {
  const list = valueAtPath(result, 'indicators', 'quote', 0, name);
  return Array.isArray(list) ? list : [];
}

async function quote(symbol: string): Promise<YahooQuote> {
  const result = await chart(symbol, 'range=1d&interval=5m&includePrePost=false', 12_000);
  const meta = valueAtPath(result, 'meta');
  const p = num(valueAtPath(meta, 'regularMarketPrice'));
  if (p === null) throw new Error(`Yahoo: ${symbol}`);
  const before = num(valueAtPath(meta, 'chartPreviousClose')) ?? num(valueAtPath(meta, 'previousClose'));
  return {
    p,
    ch: before ? p / before - 1 : null,
    chAbs: before ? p - before : null,
    hi: num(valueAtPath(meta, 'regularMarketDayHigh')),
    lo: num(valueAtPath(meta, 'regularMarketDayLow')),
    open:
      numbers(result, 'open')
        .map(num)
        .find((value) => value !== null) ?? null,
    // Pence, which must not be taken for pounds.
    cur: text(valueAtPath(meta, 'currency')).replace('GBp', 'GBX') || 'USD',
    type: 'index',
    name: text(valueAtPath(meta, 'longName')) || text(valueAtPath(meta, 'shortName')) || symbol,
    ts: Date.now(),
    tradedAt: 1000 * (num(valueAtPath(meta, 'regularMarketTime')) ?? 0),
    src: 'yahoo',
  };
}

function rowsOf(result: unknown): CandleRow[] {
  const times = valueAtPath(result, 'timestamp');
  if (!Array.isArray(times)) return [];
  const [open, high, low, close, volumes] = ['open', 'high', 'low', 'close', 'volume'].map((name) =>
    numbers(result, name),
  );
  const rows = times.flatMap((time, i) => {
    const [t, o, c] = [time, open?.[i], close?.[i]].map(num);
    if (t == null || o == null || c == null) return [];
    const row: CandleRow = [
      t * 1000,
      o,
      num(high?.[i]) ?? Math.max(o, c),
      num(low?.[i]) ?? Math.min(o, c),
      c,
      volume(volumes?.[i]),
    ];
    return [row];
  });
  return normalizeMinorUnits(rows, valueAtPath(result, 'meta'));
}

function splitsOf(result: unknown): ShareSplit[] {
  const dayOf = createTradingDayLookup(result);
  return Object.values(recordOrEmpty(valueAtPath(result, 'events', 'splits'))).flatMap((split) => {
    const [date, many, one] = ['date', 'numerator', 'denominator'].map((name) => num(valueAtPath(split, name)));
    return date && many && one ? [[dayOf(date * 1000), many / one] as const] : [];
  });
}

/** Daily and weekly bars under the start of their day or week. The running day may come beside its own week. */
function keyed(result: unknown, tf: '1D' | '1W'): CandleRow[] {
  const dayOf = createTradingDayLookup(result);
  const bars = new Map<number, CandleRow>();
  for (const [stamp, o, h, l, c, v] of rowsOf(result)) {
    const t = align(dayOf(stamp), tf);
    const [, open = o, high = h, low = l, , before = null] = bars.get(t) ?? [];
    const traded = tf === '1W' && before !== null ? before + (v ?? 0) : v;
    bars.set(t, [t, open, Math.max(high, h), Math.min(low, l), c, traded]);
  }
  return [...bars.values()];
}

/** Candles with from ≤ t < to. A failed request makes the list partial; it fails when nothing came at all. */
async function history(symbol: string, tf: string, from: number, to?: number): Promise<YahooRows> {
  const interval = Object.hasOwn(YIV, tf) ? YIV[tf] : undefined;
  if (!interval) throw new Error(`Yahoo: ${tf}`);
  const now = Date.now();
  const range = { from: Math.max(from, now - interval.back * DAY), to: Math.min(to ?? now, now) };
  const long = tf === '1D' || tf === '1W';
  const splits: ShareSplit[] = [];
  const answers = await pool(cut(range, interval.days * DAY), REQUESTS_AT_ONCE, async (part) => {
    // East of Greenwich a day opens before its midnight in UTC.
    const start = long ? part.from - getTimeframeLength(tf) : part.from;
    const [first, end] = [Math.floor(start / STEP) * STEP, Math.ceil(part.to / STEP) * STEP];
    const period = `period1=${first / SECOND}&period2=${end / SECOND}`;
    const result = await chart(
      symbol,
      `interval=${interval.code}&${period}&includePrePost=false&events=${long ? 'split' : ''}`,
      15_000,
    );
    if (!long) return rowsOf(result);
    splits.push(...splitsOf(result));
    return keyed(result, tf);
  });

  const byTime = new Map<number, CandleRow>();
  for (const answer of answers) {
    if (failed(answer)) continue;
    for (const row of answer) if (row[0] >= range.from && row[0] < range.to) byTime.set(row[0], row);
  }
  const failure = answers.find(failed);
  if (failure && byTime.size === 0) throw failure.error;
  const rows: YahooRows = [...byTime.values()].toSorted((a, b) => a[0] - b[0]);
  if (failure) rows.partial = true;
  if (splits.length > 0) rows.splits = splits;
  return rows;
}

export const yahoo = {
  quote,
  history,
  /** The name that answered last, of several possible ones. */
  nameOf: (symbol: string): string => namesOf(symbol)[0] ?? symbol,
};
QZ.yahoo = yahoo;
