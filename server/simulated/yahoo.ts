/** Simulates the chart data of Yahoo Finance, which has candles only for times at which the instrument was traded. */
import { DAY, MINUTE } from '../../src/foundation/time/durations';
import { type Bar, FIRST_TRADING_DAY } from './price-generator';
import { createJsonResponse, parseQueryNumber, type SimulatedService } from './service';
import {
  getInstrumentBeforeFutureSplit,
  findInstrumentByYahooSymbol,
  type Instrument,
  getInstrumentQuote,
} from './instruments';
import { getLatestTradingSessions, type TradingSession, listTradingSessionsStartingBetween } from './trading-hours';

/**
 * Intervals missing here are treated as daily or longer: `listCandles` then makes one candle of
 * each session.
 */
const INTRADAY_MINUTES: Readonly<Record<string, number>> = {
  '1m': 1,
  '2m': 2,
  '5m': 5,
  '15m': 15,
  '30m': 30,
  '60m': 60,
  '1h': 60,
  '90m': 90,
};
/**
 * Calendar days, not trading days: five trading days span a weekend and so need 7.
 */
const RANGE_DAYS: Readonly<Record<string, number>> = {
  '1d': 1,
  '5d': 7,
  '1mo': 31,
  '3mo': 92,
  '6mo': 183,
  '1y': 366,
  '2y': 731,
  '5y': 1827,
  '10y': 3653,
  max: 6000,
};

interface YahooCandle extends Bar {
  t: number;
}

/**
 * Cuts a session into candles counted from its opening, not from the full hour. The last one ends
 * at the close or now: New York's 390 minutes in steps of 60 give seven candles, the seventh of 30
 * minutes.
 */
function listCandlesOfSession(
  instrument: Instrument,
  session: TradingSession,
  step: number,
  now: number,
): YahooCandle[] {
  const rows: YahooCandle[] = [];
  for (let t = session.start; t < Math.min(session.end, now); t += step) {
    const bar = instrument.bar(t, Math.min(t + step, session.end, now));
    // Times for which the instrument has no bar leave a gap rather than an empty candle.
    if (bar) rows.push({ t, ...bar });
  }
  return rows;
}

/** Merges the candles of each week into one that begins on Monday. */
function mergeIntoWeeks(rows: readonly YahooCandle[]): YahooCandle[] {
  const weeks = new Map<number, YahooCandle>();
  for (const row of rows) {
    // Day 0 of Unix time was a Thursday and day 4 a Monday, hence the shift by 4. Day 10, a
    // Sunday, gives day 4; day 11 begins the next week.
    const monday = Math.floor((row.t / DAY - 4) / 7) * 7 * DAY + 4 * DAY;
    const week = weeks.get(monday);
    // Needs the rows oldest first: the open stays that of the first row, and the close is replaced
    // by each later one.
    if (week)
      weeks.set(monday, {
        t: monday,
        o: week.o,
        h: Math.max(week.h, row.h),
        l: Math.min(week.l, row.l),
        c: row.c,
        v: week.v + row.v,
      });
    else weeks.set(monday, { ...row, t: monday });
  }
  return [...weeks.values()];
}

function listCandles(instrument: Instrument, interval: string, from: number, to: number, now: number): YahooCandle[] {
  // Starts a day early, because a session that began before `from` may still have candles after
  // it. The filters below remove what is too early.
  const begun = listTradingSessionsStartingBetween(
    instrument.hours,
    Math.max(FIRST_TRADING_DAY, from - DAY),
    Math.min(to, now),
  );
  const minutes = INTRADAY_MINUTES[interval];
  if (minutes)
    return begun
      .flatMap((session) => listCandlesOfSession(instrument, session, minutes * MINUTE, now))
      .filter(({ t }) => t >= from);
  const found = begun.filter(({ start }) => start >= from);
  // A step as long as the session yields a single candle for it.
  const days = found.flatMap((session) => listCandlesOfSession(instrument, session, session.end - session.start, now));
  // Today's candle has the time of its last trade and, in a weekly chart, comes in addition to the weekly candles.
  // Finished days have the time of their opening.
  const last = found.at(-1);
  // `splice` also takes the running day out of `days`, so it is neither merged into its week nor
  // returned twice.
  const running = last && Math.floor(last.start / DAY) === Math.floor(now / DAY) ? days.splice(-1) : [];
  // The time is now while the session runs and its end after the close, cut to whole seconds.
  const stamped = running.map((day) => ({ ...day, t: Math.floor(Math.min(now, last?.end ?? now) / 1000) * 1000 }));
  return [...(interval === '1wk' ? mergeIntoWeeks(days) : days), ...stamped];
}

/**
 * The longest period, in days, for which an interval has data. Daily and longer intervals have no
 * limit.
 */
function getMaxDays(interval: string): number {
  const minutes = INTRADAY_MINUTES[interval];
  if (!minutes) return Infinity;
  return minutes === 1 ? 8 : minutes === 60 ? 730 : 60;
}

/**
 * The event is dated at the market's opening, in seconds. For New York, 14:30 adds 52,200 to the
 * midnight at which the split takes effect.
 */
function splitEvent({ at, ratio }: NonNullable<Instrument['split']>, { hours }: Instrument) {
  const date = at / 1000 + hours.from * 60;
  return { [date]: { date, numerator: ratio, denominator: 1, splitRatio: `${ratio}:1` } };
}

export const yahoo: SimulatedService = ({ path, query, now }) => {
  const symbol = decodeURIComponent(/^\/v8\/finance\/chart\/([^/]+)$/.exec(path)?.[1] ?? '');
  const instrument = findInstrumentByYahooSymbol(symbol);
  const quote = instrument && getInstrumentQuote(instrument, now);
  if (!instrument || !quote) {
    return createJsonResponse(
      { chart: { result: null, error: { code: 'Not Found', description: 'No data found, symbol may be delisted' } } },
      404,
    );
  }
  const interval = query.get('interval') ?? '1d';
  const period = parseQueryNumber(query.get('period1'));
  const days = RANGE_DAYS[query.get('range') ?? '1d'] ?? 1;
  // `period1`, in seconds, takes precedence over `range`. A range of one day starts with the
  // latest session instead of 24 hours ago, so on a Sunday it still shows Friday's trading.
  const from =
    period === undefined
      ? days === 1
        ? getLatestTradingSessions(instrument.hours, now).last.start
        : now - days * DAY
      : period * 1000;
  const to = (parseQueryNumber(query.get('period2')) ?? now / 1000) * 1000;
  // Only the part up to now counts, so an end in the future doesn't exceed the limit.
  if (Math.min(to, now) - from > getMaxDays(interval) * DAY) {
    const error = { code: 'Unprocessable Entity', description: `${interval} data not available for this range` };
    return createJsonResponse({ chart: { result: null, error } }, 422);
  }
  // Candles come in the share units valid at `now`: a split still to come must not show in the
  // prices yet.
  const rows = listCandles(getInstrumentBeforeFutureSplit(instrument, now), interval, from, to, now);
  const { split } = instrument;
  // A split is reported only on request, and only if it lies in the period and has already
  // happened.
  const hasSplit = query.get('events') === 'split' && split && split.at < Math.min(to, now) && split.at >= from;
  // Each column is read from the same rows, so equal positions in the timestamps, prices and
  // volumes belong to one candle. Without rows, the timestamps are left out and the quote is an
  // empty object.
  const column = (read: (row: YahooCandle) => number) => rows.map(read);
  return createJsonResponse({
    chart: {
      result: [
        {
          meta: {
            currency: instrument.currency === 'GBX' ? 'GBp' : instrument.currency,
            symbol,
            instrumentType: instrument.type.toUpperCase(),
            regularMarketTime: Math.floor(quote.at / 1000),
            regularMarketPrice: quote.c,
            regularMarketDayHigh: quote.h,
            regularMarketDayLow: quote.l,
            chartPreviousClose: quote.before,
            longName: instrument.name,
            shortName: instrument.name,
            timezone: 'UTC',
            exchangeTimezoneName: 'UTC',
            gmtoffset: 0,
            dataGranularity: interval,
            range: query.get('range') ?? '',
          },
          ...(hasSplit && { events: { splits: splitEvent(split, instrument) } }),
          ...(rows.length > 0 && { timestamp: column(({ t }) => t / 1000) }),
          indicators: {
            quote: [
              rows.length === 0
                ? {}
                : {
                    open: column(({ o }) => o),
                    high: column(({ h }) => h),
                    low: column(({ l }) => l),
                    close: column(({ c }) => c),
                    volume: column(({ v }) => Math.round(v)),
                  },
            ],
          },
        },
      ],
      error: null,
    },
  });
};
