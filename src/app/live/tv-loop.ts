/**
 * Every half minute, fetches quotes of instruments that no exchange lists: from TradingView, or from Yahoo Finance if
 * TradingView doesn't answer.
 */
import { isOlderThan } from '../../foundation/time/age';
import { engine } from '../../diary/engine';
import type { EpochMilliseconds } from '../../diary/types';
import { QZ } from '../../foundation/qz';
import { waitAtMost, getBackoffDelay } from '../../foundation/time/waiting';
import { tv } from '../../market/shares/tv';
import type { QuoteItem, TvQuote } from '../../market/types';
import { yahoo } from '../../market/shares/yahoo';
import { saveMidnightPrices } from '../days/save-midnight-prices';
import { quoteList } from '../quotes/quote-list';
import { state } from '../state';
import { recordPolledMarkets } from './polled-markets';
import { background } from './background';
import { mapPrices } from './map-prices';
import { listAlertAssets } from './market-keys';
import { addPriceSample, savePriceSamples } from './price-samples';
import { refreshLive } from './refresh-live';

const IN_TRAY_EVERY = 110_000;
/** After so long without a run, the app was in the background or the device slept. */
const AWAY = 180_000;
const PATIENCE = 60_000;
/**
 * Yahoo Finance is asked when TradingView hasn't answered for this long, and then at most this often for each symbol.
 */
const SILENT = 120_000;
const YAHOO_EVERY = 60_000;
const AFTER_SILENCE = 5000;

let running: Promise<void> | null = null;
let ranAt = 0;
/** The tickers of the last run. */
let asked: ReadonlySet<string> = new Set();
/** How many runs in a row got no price. */
let silentTurns = 0;
const yahooAsked = new Map<string, EpochMilliseconds>();

function hasPrice(ticker: string): boolean {
  return state.tvq[ticker]?.p != null;
}

/** Alternative tickers of an instrument are requested only while its main one has no price. */
function feedsOf({ sym, alt = [] }: QuoteItem): string[] {
  const silent = !hasPrice(sym) && (tv.notFound[sym] !== undefined || alt.some(hasPrice));
  return silent ? [sym, ...alt] : [sym];
}

function shares() {
  const held = engine.idsNow();
  return engine.get()?.assets.filter((asset) => engine.isTv(asset) && (held.has(asset.id) || !asset.archived)) ?? [];
}

export function holdsShares(): boolean {
  return shares().some(({ id }) => engine.idsNow().has(id));
}

function watched(): string[] {
  return Object.keys(state.watch).filter((ticker) => ticker && state.watch[ticker] === 'tv');
}

/** All TradingView tickers whose quotes are needed now. */
export function tvTickers(): string[] {
  return [
    ...new Set([
      ...quoteList()
        .filter(({ src }) => src === 'tv')
        .flatMap(feedsOf),
      ...[...shares(), ...listAlertAssets().filter(engine.isTv)].map((asset) => asset.tv ?? ''),
      ...watched(),
    ]),
  ].filter(Boolean);
}

function keep(ticker: string, quote: TvQuote, now: EpochMilliseconds): void {
  state.tvq[ticker] = quote;
  addPriceSample(ticker, quote, now);
}

async function askTradingView(): Promise<void> {
  const tickers = tvTickers();
  if (tickers.length === 0) return;
  const answers = await tv.quotes(tickers);
  const now = Date.now();
  for (const [ticker, quote] of Object.entries(answers)) keep(ticker, quote, now);
  savePriceSamples();
  saveMidnightPrices();
  mapPrices();
  refreshLive();
  QZ.emit('quotes');
}

function isSilent({ sym, alt = [] }: QuoteItem): boolean {
  return [sym, ...alt].every((ticker) => !hasPrice(ticker) || isOlderThan(state.tvq[ticker]?.ts, SILENT));
}

/** Fetches quotes from Yahoo Finance for the list of quotes. They are never used to price an asset. */
export async function yahooFill(): Promise<void> {
  const now = Date.now();
  const symbols = quoteList().flatMap((item) => (item.src === 'tv' && item.yf && isSilent(item) ? [item.yf] : []));
  const due = [...new Set(symbols)].filter((symbol) => isOlderThan(yahooAsked.get(symbol), YAHOO_EVERY));
  for (const symbol of due) yahooAsked.set(symbol, now);
  const answers = await Promise.allSettled(
    due.map(async (symbol) => {
      const quote = await yahoo.quote(symbol);
      keep(`YF:${symbol}`, quote, quote.ts);
    }),
  );
  if (!answers.some(({ status }) => status === 'fulfilled')) return;
  refreshLive();
  QZ.emit('quotes');
}

async function turn(): Promise<void> {
  try {
    await askTradingView();
  } catch (error) {
    console.error('tv', error);
  }
  await yahooFill();
}

async function run(): Promise<void> {
  ranAt = Date.now();
  asked = new Set(tvTickers());
  await waitAtMost(PATIENCE, turn());
  running = null;
  silentTurns = hasRecentShareQuotes() ? 0 : silentTurns + 1;
  const first = [...asked].filter((ticker) => !state.asked.has(ticker));
  recordPolledMarkets(asked, ranAt, hasRecentShareQuotes());
  if (first.some((ticker) => !hasPrice(ticker))) refreshLive();
  await fetchNewShareQuotes();
}

/** Fetches tickers that have just been added, by a screen or another portfolio. Their last price may be hours old. */
export async function fetchNewShareQuotes(): Promise<void> {
  if (!running && tvTickers().some((ticker) => !asked.has(ticker))) await tvTick();
}

/** Runs the loop once. Calls during a run wait for it. Never fails. */
export async function tvTick(): Promise<void> {
  if (!running && (state.paused || (background() && !isOlderThan(ranAt, IN_TRAY_EVERY)))) return;
  running ??= run();
  await running;
}

/** Whether TradingView or Yahoo Finance has answered recently. */
export function hasRecentShareQuotes(): boolean {
  return Object.values(state.tvq).some((quote) => quote?.p != null && !isOlderThan(quote.ts, AWAY));
}

/** After a start, a longer absence or a failed run, fetches quotes without waiting for the next run. */
export async function refreshStaleShareQuotes(): Promise<void> {
  if (running || isOlderThan(ranAt, AWAY)) await tvTick();
  else if (silentTurns > 0 && isOlderThan(ranAt, getBackoffDelay(AFTER_SILENCE, silentTurns - 1, AWAY))) await tvTick();
}
