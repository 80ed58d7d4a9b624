/** The portfolio's candles in dollars: hours and days from the device's hours, minutes from candles fetched when asked. */
import { engine } from '../../diary/engine';
import type { Day, LiveView } from '../../diary/types';
import { DAY, HOUR, MINUTE } from '../../foundation/time/durations';
import { QZ } from '../../foundation/qz';
import { pause, withTimeLimit } from '../../foundation/time/waiting';
import { archive } from '../archive/device-archive';
import { parse } from '../exchanges/exchanges';
import { marketKeys, startMs } from './held-markets';
import { ensureHourly, hourly, isIncomplete } from './hourly-update';
import { fineRows, FRESH, heldRows, type FineInterval } from './minute-rows';
import { failed, pool } from '../asking/pool';
import { align, TF, type PortfolioTimeframe } from './timeframes';
import { aggregate, toRow, type StoredRow } from '../bars/rows';
import type { MarketKey } from '../types';
import { isUnlisted } from './unlisted';
import { Valuation, type PortfolioCandle, type PortfolioCandles } from './valuation';
import { addDays, isoDate, dayEndMs, dayStartMs } from '../../foundation/time/days';

type Rows = Map<MarketKey, readonly StoredRow[]>;
type Moment = number | null | undefined;

/** How long a chart waits for the hours, and for the minutes of a slow market. */
export const hourWait = 1500;
export const fineWait = 8000;

function valuation(now: number): Valuation {
  return new Valuation(engine, {
    now,
    live: QZ.app?.live ?? null,
    prices: QZ.app?.prices ?? {},
    dayClose: (key, day) => hourly.dayClose(key, day),
  });
}

function grouped(candles: readonly PortfolioCandle[], tf: PortfolioTimeframe): PortfolioCandle[] {
  const groups: PortfolioCandle[] = [];
  let group: PortfolioCandle | undefined;
  for (const candle of candles) {
    // An hour knows its day; asking the calendar for each of them is most of the work.
    if (group && ((tf === '1D' && group.d === candle.d) || group.t === align(candle.t, tf))) {
      if (candle.h > group.h) group.h = candle.h;
      if (candle.l < group.l) group.l = candle.l;
      group.c = candle.c;
    } else groups.push((group = { ...candle, t: align(candle.t, tf) }));
  }
  return groups;
}

function markLive(candles: PortfolioCandle[], tf: PortfolioTimeframe, now: number): PortfolioCandle[] {
  const t0 = align(now, tf);
  return candles.map((candle) => (candle.t === t0 ? { ...candle, live: true } : candle));
}

const REMEMBERED = 4;
/** Days times assets that are valued in one go: about ten milliseconds. */
const AT_ONCE = 2000;
/** The same for one piece among many: the person works with the page meanwhile. */
const IN_A_PIECE = 600;
/** `next`: the first hour that isn't valued yet. */
let past: { signature: string; candles: PortfolioCandle[]; next: number }[] = [];

/**
 * Past hours change only with the diary or with the stored hours. Years of them would hold the page for a second,
 * so each call values a piece more; null until the last one. Whoever asks only `once` begins no piece but the last.
 */
function pastHours(rows: Rows, from: number, to: number, now: number, once: boolean): PortfolioCandle[] | null {
  const signature = [engine.rev(), hourly.revision, from, to].join('|');
  let known = past.find((one) => one.signature === signature);
  if (!known) {
    known = { signature, candles: [], next: from };
    past = [known, ...past].slice(0, REMEMBERED);
  }
  if (known.next < to) {
    const days = Math.ceil((once ? AT_ONCE : IN_A_PIECE) / (5 + (engine.get()?.assets.length ?? 0)));
    const end = Math.min(to, known.next + days * DAY);
    if (once && end < to) return null;
    for (const candle of valuation(now).build(rows, known.next, end, HOUR)) known.candles.push(candle);
    known.next = end;
  }
  return known.next < to ? null : known.candles;
}

export function forgetPastHours(): void {
  past = [];
}

/** The hour of a moment. In some zones midnight lies within an hour, which then belongs to the day before. */
function firstHour(from: number): number {
  const hour = Math.floor(from / HOUR) * HOUR;
  return align(hour, '1D') === align(from, '1D') ? hour : hour + HOUR;
}

function hours(from: number, to: number, now: number, once: boolean): PortfolioCandle[] | null {
  const rows: Rows = new Map(marketKeys().map((key) => [key, hourly.rows(key)]));
  const start = firstHour(from);
  const today = Math.floor(dayStartMs(isoDate(new Date(now))) / HOUR) * HOUR;
  if (start >= today || to <= today) return valuation(now).build(rows, start, to, HOUR);
  const earlier = pastHours(rows, start, today, now, once);
  return earlier && earlier.concat(valuation(now).build(rows, today, to, HOUR));
}

/** Candles made of the diary's own closes. */
function closedDays(since: Day | null, until: Day): PortfolioCandle[] {
  return engine.candles(since, until, 'USD', null).map(({ t, o, h, l, c, d, pnl }) => ({ t, o, h, l, c, d, b: pnl }));
}

/** A closed day whose hours are missing, or stop before its end, is still known by its close. */
function withCloses(
  days: PortfolioCandle[],
  hourCandles: PortfolioCandle[],
  from: number,
  to: number,
): PortfolioCandle[] {
  const lastHours = hourCandles.filter(({ d }, i) => hourCandles[i + 1]?.d !== d);
  const whole = new Set(lastHours.filter(({ t, d }) => t + HOUR >= Math.min(to, dayEndMs(d))).map(({ d }) => d));
  const byDay = new Map(days.map((candle) => [candle.d, candle]));
  for (const candle of closedDays(isoDate(new Date(from)), isoDate(new Date(to - 1))))
    if (candle.c > 0 && !whole.has(candle.d)) byDay.set(candle.d, candle);
  return [...byDay.values()].toSorted((a, b) => a.t - b.t);
}

/** Days of an imported report from before quantities were recorded. */
function reportDays(from: Moment): PortfolioCandle[] {
  const first = engine.firstAssetDay();
  if (!first) return [];
  const since = from == null ? null : isoDate(new Date(from));
  return closedDays(since, addDays(first, -1));
}

function hourlyCandles(
  tf: PortfolioTimeframe,
  from: Moment,
  to: number,
  now: number,
  once = false,
): PortfolioCandle[] | null {
  const start = startMs();
  const since = Math.max(from ?? start, start);
  const candles = hours(since, to, now, once);
  if (!candles) return null;
  if (tf === '1h') return markLive(candles, tf, now);
  const longer = markLive(grouped(candles, tf), tf, now);
  if (tf !== '1D') return longer;
  const priced = longer.map((candle) => {
    const view = engine.view(candle.d);
    return view ? { ...candle, b: view.pnl } : candle;
  });
  const days = withCloses(priced, candles, since, to);
  return from == null || from < start ? [...reportDays(from), ...days] : days;
}

function fineCandles(tf: PortfolioTimeframe, rows: Rows, from: number, to: number, now: number): PortfolioCandle[] {
  const { ms } = TF[tf];
  return markLive(valuation(now).build(rows, Math.floor(from / ms) * ms, to, ms), tf, now);
}

async function freshMinutes(
  tf: PortfolioTimeframe,
  interval: FineInterval,
  from: number,
  to: number,
): Promise<PortfolioCandles> {
  const keys = marketKeys();
  const update = ensureHourly().catch(() => false);
  // The hours tell where a day starts; without any of them the candles wait a little.
  if (!keys.some((key) => hourly.rows(key).length > 0)) await withTimeLimit(update, hourWait).catch(() => false);
  const { ms } = TF[tf];
  const answers = await pool(keys, 12, (key) => withTimeLimit(fineRows(key, interval, from - ms, to), fineWait));
  const failures = answers.filter(failed).filter(({ error }) => !isUnlisted(error));
  if (failures[0] && failures.length === keys.length) throw failures[0].error;
  const rows: Rows = new Map();
  let partial = failures.length > 0;
  for (const [index, key] of keys.entries()) {
    const answer = answers[index];
    if (!answer || failed(answer)) continue;
    rows.set(key, answer);
    if (answer.partial) partial = true;
  }
  const candles: PortfolioCandles = fineCandles(tf, rows, from, to, Date.now());
  if (partial) candles.partial = true;
  return candles;
}

function endOf(to: Moment, now: number): number {
  return Math.min(to ?? Infinity, now + 1);
}

/** The page gets its turn between the pieces of a long history. */
async function allHours(tf: PortfolioTimeframe, from: Moment, to: Moment): Promise<PortfolioCandle[]> {
  for (;;) {
    const now = Date.now();
    const candles = hourlyCandles(tf, from, endOf(to, now), now);
    if (candles) return candles;
    await pause();
  }
}

function hasHours(): boolean {
  return marketKeys().every((key) => hourly.rows(key).length > 0);
}

/** Hours and days without the network, however long the history is; null when a market has none. */
export async function portfolioStored(
  tf: PortfolioTimeframe,
  from?: Moment,
  to?: Moment,
): Promise<PortfolioCandle[] | null> {
  if (TF[tf].fine || !hasHours()) return null;
  await pause();
  return allHours(tf, from, to);
}

export async function portfolio(tf: PortfolioTimeframe, from?: Moment, to?: Moment): Promise<PortfolioCandles> {
  const { fine } = TF[tf];
  if (fine) {
    const start = Math.max(from ?? 0, startMs());
    const end = endOf(to, Date.now());
    return start < end ? freshMinutes(tf, fine, start, end) : [];
  }
  await ensureHourly().catch(() => false);
  const candles: PortfolioCandles = await allHours(tf, from, to);
  if (isIncomplete(marketKeys())) candles.partial = true;
  return candles;
}

/** A market's minutes from the candle archive, when it has the whole period. */
function archivedRows(key: MarketKey, tf: FineInterval, from: number, to: number, now: number): StoredRow[] | null {
  const market = parse(key);
  const minutes = archive.rows(`${market.ex}:${market.sym}`, '1m', from, to);
  const first = minutes[0]?.[0] ?? Infinity;
  const last = minutes.at(-1)?.[0] ?? -Infinity;
  if (first > from + TF[tf].ms || last < Math.min(to, now) - FRESH) return null;
  return aggregate(minutes, tf).map(toRow);
}

/** At once and without the network; null when something is missing, or the history too long for one go. */
export function portfolioCached(tf: PortfolioTimeframe, from?: Moment, to?: Moment): PortfolioCandle[] | null {
  const now = Date.now();
  const end = endOf(to, now);
  const keys = marketKeys();
  const { fine, ms } = TF[tf];
  if (!fine) return hasHours() ? hourlyCandles(tf, from, end, now, true) : null;

  const start = Math.max(from ?? 0, startMs());
  if (start >= end) return [];
  const rows: Rows = new Map();
  for (const key of keys) {
    const held = heldRows(key, fine, start - ms, end) ?? archivedRows(key, fine, start - ms, end, now);
    if (!held) return null;
    rows.set(key, held);
  }
  return fineCandles(tf, rows, start, end, now);
}

const WARM = 5 * MINUTE;
const warming = new Set<PortfolioTimeframe>();

/** Fetches the newest minutes in the background, before the user asks for them. */
export function prefetch(list: readonly PortfolioTimeframe[]): void {
  for (const tf of list) {
    const { fine, ms, piece = 0 } = TF[tf] ?? {};
    if (!fine || !ms || warming.has(tf)) continue;
    warming.add(tf);
    const now = Date.now();
    const from = Math.max(startMs(), now - piece * ms) - ms;
    void pool(marketKeys(), 3, (key) => fineRows(key, fine, from, now + 1)).then(() => {
      setTimeout(() => warming.delete(tf), WARM);
    });
  }
}

/** The piece of minute candles before a moment. */
export async function older(tf: PortfolioTimeframe, before: number): Promise<PortfolioCandles> {
  const { fine, ms, piece = 0 } = TF[tf];
  const start = startMs();
  return fine && before > start ? portfolio(tf, Math.max(start, before - piece * ms), before) : [];
}

/** The running candle with the live value as its close; null when the chart's last candle is newer. */
export function liveCandle(
  tf: PortfolioTimeframe,
  last: PortfolioCandle | null | undefined,
  live: LiveView | null,
): PortfolioCandle | null {
  if (!live) return null;
  const t = align(Date.now(), tf);
  if (last && last.t > t) return null;
  const c = live.usd;
  const running = last?.t === t ? last : null;
  const o = running?.o ?? last?.c ?? c;
  const candle: PortfolioCandle = {
    t,
    o,
    h: Math.max(running?.h ?? o, c),
    l: Math.min(running?.l ?? o, c),
    c,
    d: live.d,
    live: true,
  };
  const bar = tf === '1D' ? live.pnl : running?.b;
  if (bar !== undefined) candle.b = bar;
  return candle;
}
