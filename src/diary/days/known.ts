/**
 * What is known of a closed day, and how it gets better: a price that the market closed at takes the place of one that
 * was merely seen that day, and any takes the place of none. Nothing here ever gets worse, unless something shows that
 * it was wrong.
 */
import { amounts } from '../document/book';
import type { Day, DayRecord } from '../types';

export interface Known {
  /** Dollars for a unit. */
  p: number;
  /** The market's close. Otherwise a price that was seen on the day, perhaps long before its end. */
  final: boolean;
}

export interface KnownClose extends Known {
  d: Day;
  id: string;
}

export function knownPrice({ assets, awaits }: DayRecord, id: string): Known | null {
  const asset = assets?.[id];
  const p = asset ? Number(asset.p) || 0 : 0;
  return p > 0 ? { p, final: !awaits?.includes(id) } : null;
}

/** Nobody can tell its price of that day better. */
export function isFinal({ assets, awaits }: DayRecord, id: string): boolean {
  return Number(assets?.[id]?.p) > 0 && !awaits?.includes(id);
}

function setAwaited(day: DayRecord, id: string, awaited: boolean): void {
  const others = day.awaits?.filter((other) => other !== id) ?? [];
  if (awaited) others.push(id);
  if (others.length > 0) day.awaits = others;
  else delete day.awaits;
}

/** Of two equally good prices the one that is there stays. Answers whether anything changed. */
export function improve(day: DayRecord, id: string, { p, final }: Known): boolean {
  const known = knownPrice(day, id);
  if (!(p > 0) || (known && (known.final || !final))) return false;
  day.assets ??= Object.create(null) as NonNullable<DayRecord['assets']>;
  day.assets[id] = { ...day.assets[id], p };
  if (id === 'BTC') day.btcPx = p;
  setAwaited(day, id, !final);
  return true;
}

/** Something shows that a close may be wrong: the next that the market tells takes its place. */
export function doubt(day: DayRecord, id: string): void {
  if (knownPrice(day, id)?.final) setAwaited(day, id, true);
}

export interface KnownRate {
  /** Units of the currency for one dollar. */
  rate: number;
  /** What exchangers took for a dollar: then they were heard on the day itself. Otherwise the rate was reckoned. */
  buy?: number | null | undefined;
  /** Reckoned by what they said so many days before or afterwards, or else `NEVER_HEARD` or `NOT_OVER`. */
  away?: number | undefined;
}

/** The shares that are quoted in a currency: what a dollar costs in it decides their closes in dollars. */
export type QuotedIn = (code: string) => readonly string[];

/** In place of the days between, for what was reckoned without a word of the exchangers. */
export const NEVER_HEARD = 100_000;

/** In place of the days between, for a rate that was asked for before its day was over: it goes on changing till then. */
export const NOT_OVER = 0.5;

export function knownRate({ fx, fxBuy, fxs, fxb, fxAway }: DayRecord, code: string): KnownRate | null {
  const [rate, buy] = code === 'RUB' ? [fx, fxBuy] : [fxs?.[code], fxb?.[code]];
  return rate && rate > 0 ? { rate, buy, away: fxAway?.[code] } : null;
}

function isBetter({ buy, away = Infinity }: KnownRate, known: KnownRate): boolean {
  return !known.buy && (Boolean(buy) || away < (known.away ?? 0));
}

function setAway(day: DayRecord, code: string, away: number | undefined): void {
  const others = Object.entries(day.fxAway ?? {}).filter(([other]) => other !== code);
  if (away) others.push([code, away]);
  if (others.length > 0) day.fxAway = amounts(Object.fromEntries(others));
  else delete day.fxAway;
}

/** Whatever the day said before. A share keeps its price in its own currency. */
export function setRate(day: DayRecord, code: string, { rate, buy, away }: KnownRate, quotedIn: QuotedIn): void {
  const known = knownRate(day, code);
  for (const id of known ? quotedIn(code) : []) {
    const close = day.assets?.[id];
    if (known && close?.p) close.p *= known.rate / rate;
  }
  if (code === 'RUB') Object.assign(day, { fx: rate }, buy && { fxBuy: buy });
  else {
    day.fxs = amounts({ ...day.fxs, [code]: rate });
    if (buy) day.fxb = amounts({ ...day.fxb, [code]: buy });
  }
  setAway(day, code, buy ? undefined : away);
}

/**
 * The same for rates: what exchangers said replaces what was reckoned, and what they said nearer by replaces what was
 * reckoned from further away.
 */
export function improveRate(day: DayRecord, code: string, better: KnownRate, quotedIn: QuotedIn): boolean {
  const known = knownRate(day, code);
  if (!(better.rate > 0) || (known && !isBetter(better, known))) return false;
  setRate(day, code, better, quotedIn);
  return true;
}

function copied({ assets, ...day }: DayRecord): DayRecord {
  if (!assets) return day;
  const copy = Object.create(null) as typeof assets;
  for (const [id, asset] of Object.entries(assets)) copy[id] = { ...asset };
  return { ...day, assets: copy };
}

/**
 * Counts the ways in which days were closed so far. Of a day that was closed in an earlier one, whoever brings it, what the app
 * had found by itself is looked up once more: shares had the price of the last look, and rates the word of another day.
 */
const RULES = 2;

export const isUpToDate = ({ rules }: DayRecord): boolean => rules === RULES;

export function markUpToDate(day: DayRecord): void {
  day.rules = RULES;
}

/** Any rate that its source tells takes the place of this one, unless exchangers said it on the day itself. */
export function doubtRate(day: DayRecord, code: string): void {
  const known = knownRate(day, code);
  if (known && !known.buy) setAway(day, code, known.away ?? NEVER_HEARD);
}

/**
 * Gives a day whatever another record of it knows better. Of equally good figures the day's own stay.
 * `ids`: the other's assets whose prices count; `nameOf`: how they are called here.
 */
export function learn(
  day: DayRecord,
  other: DayRecord,
  quotedIn: QuotedIn,
  ids: readonly string[] = Object.keys(other.assets ?? {}),
  nameOf = (id: string): string => id,
): void {
  const factors = new Map<string, number>();
  for (const code of ['RUB', ...Object.keys(other.fxs ?? {})]) {
    const theirs = knownRate(other, code);
    if (!theirs) continue;
    improveRate(day, code, theirs, quotedIn);
    const factor = theirs.rate / (knownRate(day, code)?.rate ?? theirs.rate);
    if (factor !== 1) for (const id of quotedIn(code)) factors.set(id, factor);
  }
  for (const theirs of ids) {
    const id = nameOf(theirs);
    const known = isFinal(day, id) ? null : knownPrice(other, theirs);
    if (!known) continue;
    known.p *= factors.get(id) ?? 1;
    improve(day, id, known);
  }
  if (other.btcPx) day.btcPx ??= other.btcPx;
  if (!isUpToDate(other)) delete day.rules;
}

/** One record of two that were made of the same day. Of equally good figures the first one's stay. */
export function bestOf(first: DayRecord, other: DayRecord, quotedIn: QuotedIn): DayRecord {
  const best = copied(first);
  learn(best, other, quotedIn);
  if (other.ohlc) best.ohlc ??= other.ohlc;
  return best;
}
