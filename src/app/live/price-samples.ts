/**
 * Stores the last quotes from TradingView and Yahoo Finance for the next start. For the sparklines, it also stores one
 * price for every five minutes in which the app ran during the last day.
 */
import type { EpochMilliseconds } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { DAY } from '../../foundation/time/durations';
import { store } from '../../foundation/store';
import { recordOrEmpty } from '../../foundation/type-guards';
import { isSplitSizedJump } from '../../market/archive/splits';
import { getQuoteUnchangedSince, restoreLastTradeTimes } from '../../market/shares/last-trade';
import type { TradingViewQuote } from '../../market/types';
import { state } from '../state';

const SAMPLES_FILE = 'qz-tvspark';
const LAST_QUOTES_FILE = 'qz-tvlast';
const INTERVAL = 300_000;
const MAX_AGE = DAY;

let savedAt = 0;

export function loadPriceSamples(): void {
  const stored = store.loadAux<typeof state.tvSpark>(SAMPLES_FILE);
  if (stored) Object.assign(state.tvSpark, stored);
  Object.assign(state.tvLast, recordOrEmpty(store.loadAux(LAST_QUOTES_FILE)));
  restoreLastTradeTimes(state.tvLast);
}

export function addPriceSample(ticker: string, { p: price, ch }: TradingViewQuote, now: EpochMilliseconds): void {
  if (price == null) return;
  const samples = (state.tvSpark[ticker] ??= []);
  const [, before = price] = samples.at(-1) ?? [];
  // If the price has jumped as after a share split, but the exchange reports no such change, the earlier prices aren't
  // adjusted for the split. They are removed, so the sparkline starts again.
  if (isSplitSizedJump(price, before) && ch != null && !isSplitSizedJump(1 + ch, 1)) samples.length = 0;
  const t = Math.floor(now / INTERVAL) * INTERVAL;
  if (samples.at(-1)?.[0] === t) samples.pop();
  samples.push([t, price]);
  while ((samples[0]?.[0] ?? now) < now - MAX_AGE) samples.shift();
}

export function savePriceSamplesIfDue(): void {
  if (!isOlderThan(savedAt, INTERVAL)) return;
  savedAt = Date.now();
  store.saveAux(SAMPLES_FILE, state.tvSpark);
  for (const [ticker, quote] of Object.entries(state.tvq)) {
    if (quote?.p == null) continue;
    const { p, cur, type, ts, hi, lo } = quote;
    state.tvLast[ticker] = { p, cur, type, ts, hi, lo, since: getQuoteUnchangedSince(ticker) };
  }
  store.saveAux(LAST_QUOTES_FILE, state.tvLast);
}
