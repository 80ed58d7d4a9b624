/**
 * Returns candles of any instrument, timeframe and period. Candles that are missing in the archive are requested from
 * their source.
 */
import { isOlderThan } from '../../foundation/time/age';
import { DAY, MINUTE } from '../../foundation/time/durations';
import { buildShareCandles, fetchCandlesFromSource, type DirectCandleOptions } from './sources';
import { getArchiveUpdateIntervalMs, updateCandleArchive, isCandleArchiveUpdating } from './sync';
import { candleArchive } from './device-archive';
import { getInstrumentQuote } from './price-changes';
import { listKnownInstruments, isTradingViewInstrument } from './instruments';
import { aggregateCandles, copyPartialFlag } from '../bars/candle-rows';
import {
  getCandleStart,
  getCandleEnd,
  getTimeframeLengthMs,
  TIMEFRAMES,
  type BaseTimeframe,
  type ChartTimeframe,
} from '../bars/timeframes';
import type { Candle, Candles, Instrument } from '../types';

/**
 * The maximum number of gaps between candles that one call of `loadCandles` tries to fill. Any further gaps remain in
 * the returned candles.
 */
const MAX_GAPS = 4;
/**
 * Earlier candles are added to a share's chart if less than this fraction of the period's candles exists, for example
 * because the market was closed at night.
 */
const MIN_BAR_SHARE = 0.6;
const ENOUGH_BARS = 40;
const LOOK_BACK = 9 * DAY;
/**
 * If the update of a series is late by more than this, the app was probably inactive. The newest stored candle is then
 * requested again if it hadn't ended at the last update, even if it is still running.
 */
const MAX_UPDATE_DELAY = 2 * MINUTE;

interface CandleRequest {
  inst: Instrument;
  tf: ChartTimeframe;
  base: BaseTimeframe;
  from: number;
  to: number;
}

/**
 * Returns the start of the first complete candle in the archive; Infinity if the archive is empty. For example, a
 * four-hour candle is incomplete while its first hour must still be downloaded.
 */
function getArchiveStart({ inst, base, tf }: CandleRequest): number {
  const { first, full } = candleArchive.getSeries(inst.key, base);
  if (first == null) return Infinity;
  const start = getCandleStart(first, tf);
  return start === first || full ? start : getCandleEnd(start, tf);
}

function readArchivedCandles(request: CandleRequest): Candle[] {
  const { inst, base, tf, from, to } = request;
  const earliest = from - getTimeframeLengthMs(tf);
  const start = Math.max(getCandleStart(earliest, tf), getArchiveStart(request));
  const rows = candleArchive.getRows(inst.key, base, start, to);
  const built = isTradingViewInstrument(inst) ? buildShareCandles(rows, tf) : aggregateCandles(rows, tf);
  return built.filter(({ t }) => t >= earliest && t < to);
}

/** Returns the candles of a period that are in the archive. Missing candles aren't requested. */
export function getArchivedCandles(inst: Instrument, tf: ChartTimeframe, from: number, to?: number | null): Candle[] {
  const base = TIMEFRAMES[tf].base;
  return base ? readArchivedCandles({ inst, base, tf, from, to: to ?? Date.now() + 1 }) : [];
}

function getLastTime(candles: readonly Candle[]): number {
  return candles.at(-1)?.t ?? -Infinity;
}

function filterCandlesAfter(candles: readonly Candle[], t: number): Candle[] {
  return candles.filter((candle) => candle.t > t);
}

/**
 * Returns whether the instrument is archived and up to date. If it is archived but out of date, an update is started in
 * the background.
 */
function updateStaleArchive({ inst, base }: CandleRequest, now: number): boolean {
  const { last } = candleArchive.getSeries(inst.key, base);
  const stale = last == null || last < now - Math.max(2 * TIMEFRAMES[base].ms, 3 * MINUTE);
  const isArchived = listKnownInstruments().some(({ key }) => key === inst.key);
  if (stale && isArchived && !isCandleArchiveUpdating()) void updateCandleArchive({ only: inst.key }).catch(() => 0);
  return isArchived && !stale;
}

/**
 * Returns the time from which the newest candles must be requested. Returns null if no request is needed: the archive
 * is recent enough, or the request for older candles includes the newest ones.
 */
function getNewestMissingTime(
  request: CandleRequest,
  newest: Candle | undefined,
  isArchiveFresh: boolean,
  now: number,
): number | null {
  const { inst, tf, base, from } = request;
  if (!newest) return from < getArchiveStart(request) ? null : getCandleStart(from, tf);
  const { sync: known = 0, err } = candleArchive.getSeries(inst.key, base);
  const until = Math.min(request.to, now);
  const end = getCandleEnd(newest.t, tf);
  // If the last update failed or the newest candle was still open then, the stored candle may be incomplete. It is
  // requested again together with newer candles, or if the next regular update is overdue, for example because the app
  // was inactive.
  const cut = err != null || known < end;
  const missed = cut && isOlderThan(known, getArchiveUpdateIntervalMs(inst, base) + MAX_UPDATE_DELAY);
  // The archive gets the hours and days of a share late. A trade after the newest one shows that the next has begun.
  const hasNextBegun =
    isTradingViewInstrument(inst) && base !== '1m' && end <= until && (getInstrumentQuote(inst)?.ts ?? 0) >= end;
  if (
    !missed &&
    !hasNextBegun &&
    (until - newest.t <= 2 * getTimeframeLengthMs(tf) || (isTradingViewInstrument(inst) && isArchiveFresh))
  )
    return null;
  return cut ? newest.t : end;
}

/**
 * Requests the candles in the oldest few gaps. Crypto exchanges never close, so a gap means missing data. Stock
 * exchanges do close, so nothing is requested for instruments from TradingView.
 */
async function fetchGaps({ inst, tf }: CandleRequest, loaded: readonly Candle[]): Promise<Candle[]> {
  if (isTradingViewInstrument(inst)) return [];
  const length = getTimeframeLengthMs(tf);
  const gaps: [from: number, to: number][] = [];
  for (let i = 1; i < loaded.length && gaps.length < MAX_GAPS; i++) {
    const before = loaded[i - 1]?.t ?? 0;
    const next = loaded[i]?.t ?? 0;
    if (next - before > 1.5 * length) gaps.push([before + length, next]);
  }
  const found = await Promise.all(gaps.map(([from, to]) => fetchCandlesFromSource(inst, tf, from, to).catch(() => [])));
  return found.flat();
}

function addGapCandles(loaded: Candle[], gapCandles: readonly Candle[]): Candle[] {
  if (gapCandles.length === 0) return loaded;
  const known = new Set(loaded.map(({ t }) => t));
  return [...loaded, ...gapCandles.filter(({ t }) => !known.has(t))].toSorted((a, b) => a.t - b.t);
}

function addNewestCandles(loaded: Candle[], tail: readonly Candle[]): Candle[] {
  const newest = getLastTime(loaded);
  const again = tail.find(({ t }) => t === newest);
  return [...(again ? loaded.slice(0, -1) : loaded), ...(again ? [again] : []), ...filterCandlesAfter(tail, newest)];
}

/**
 * Adds bars from before the period, so that there are up to `count` of them. This fills the charts of markets that
 * close at night. If the request fails, the bars stay as they were.
 */
async function addEarlierBars(request: CandleRequest, loaded: Candle[], count: number): Promise<Candle[]> {
  const { inst, tf, from, to } = request;
  const missing = count - loaded.length;
  const first = loaded[0]?.t ?? to;
  const before = (candles: readonly Candle[]): Candle[] => candles.filter(({ t }) => t < first).slice(-missing);
  const archived = readArchivedCandles({ ...request, from: first - LOOK_BACK, to: first });
  if (archived.length >= Math.min(missing, ENOUGH_BARS)) return [...before(archived), ...loaded];
  try {
    return [...before(await fetchCandlesFromSource(inst, tf, from, first, { loose: true })), ...loaded];
  } catch {
    return loaded;
  }
}

/** Returns the candles of a period. Fails only when the source fails and the archive has nothing of the period. */
export async function loadCandles(
  inst: Instrument,
  tf: ChartTimeframe,
  from: number,
  end?: number | null,
  options: DirectCandleOptions = {},
): Promise<Candles> {
  const now = Date.now();
  const to = end ?? now + 1;
  const base = TIMEFRAMES[tf].base;
  if (!base) return fetchCandlesFromSource(inst, tf, from, to);

  const request: CandleRequest = { inst, tf, base, from, to };
  const isArchiveFresh = updateStaleArchive(request, now);
  const start = getArchiveStart(request);
  // If the range begins less than one candle's length before the archive, no candle begins in between.
  const needsOlder = start - from >= getTimeframeLengthMs(tf);
  const archived = readArchivedCandles(request);
  const empty = archived.length === 0;
  const tailFrom = getNewestMissingTime(request, archived.at(-1), isArchiveFresh, now);
  const sessions = isTradingViewInstrument(inst) && getTimeframeLengthMs(tf) < DAY;
  const loose: DirectCandleOptions = sessions ? { loose: true } : {};

  const newer = async (): Promise<Candles> => {
    if (tailFrom === null) return [];
    try {
      return await fetchCandlesFromSource(inst, tf, tailFrom, to, empty ? { ...options, ...loose } : loose);
    } catch (error) {
      if (empty && !needsOlder) throw error;
      return [];
    }
  };
  const [tail, gapCandles] = await Promise.all([newer(), fetchGaps(request, archived)]);
  const loaded = addNewestCandles(addGapCandles(archived, gapCandles), tail);

  if (!needsOlder) {
    const count = Math.ceil((to - from) / getTimeframeLengthMs(tf));
    const sparse = sessions && loaded.length < MIN_BAR_SHARE * count;
    return copyPartialFlag<Candles>(sparse ? await addEarlierBars(request, loaded, count) : loaded, tail);
  }
  try {
    const older = await (empty
      ? fetchCandlesFromSource(inst, tf, from, to, { ...options, ...loose })
      : fetchCandlesFromSource(inst, tf, from, Math.min(to, start)));
    return copyPartialFlag<Candles>([...older, ...filterCandlesAfter(loaded, getLastTime(older))], older, tail);
  } catch (error) {
    if (loaded.length === 0) throw error;
    return loaded;
  }
}
