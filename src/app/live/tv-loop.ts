/**
 * Every half minute, fetches quotes of shares, currencies and other instruments that no crypto exchange lists. They
 * come from TradingView. Yahoo Finance replaces it for the list of quotes when TradingView has no recent quote.
 */
import { isOlderThan } from '../../foundation/time/age';
import { convertToMajorCurrencyUnit, getNonDollarFiatCurrency } from '../../diary/document/asset-currency';
import { engine } from '../../diary/engine';
import type { Asset, EpochMilliseconds } from '../../diary/types';
import { emit } from '../../foundation/bus';
import { waitAtMost, getBackoffDelay } from '../../foundation/time/waiting';
import { tv } from '../../market/shares/tv';
import type { QuoteItem, TradingViewQuote } from '../../market/types';
import { yahoo } from '../../market/shares/yahoo';
import { correctYesterdaysStockClosingPrices } from '../days/closing-price-corrections';
import { areAutomaticDiaryEditsAllowed } from '../automatic-edits';
import { getQuoteList } from '../quotes/quote-list';
import { saveDiaryLater } from '../save';
import { state } from '../state';
import { recordMarketPollTimes } from './polled-markets';
import { isRunningInBackground } from './background';
import { updateAssetPrices } from './map-prices';
import { listAssetsWithEnabledAlerts } from './market-keys';
import { addPriceSample, savePriceSamplesIfDue } from './price-samples';
import { refreshLiveFigures } from './refresh-live';

const TRAY_INTERVAL = 110_000;
/**
 * A pause this long between two runs means that the app was in the background or the device slept. Quotes older than
 * this don't count as recent. In milliseconds.
 */
const LONG_ABSENCE = 180_000;
const RUN_TIMEOUT = 60_000;
/** Yahoo Finance is asked for an instrument whose last quote from TradingView is older than this, in milliseconds. */
const YAHOO_AFTER = 120_000;
/** The shortest time between two requests to Yahoo Finance for the same symbol. */
const YAHOO_INTERVAL = 60_000;
const FIRST_RETRY_DELAY = 5000;

let currentRun: Promise<void> | null = null;
let ranAt = 0;
/** The TradingView tickers that the last run requested. */
let lastTickers: ReadonlySet<string> = new Set();
/** How many runs in a row ended without a recent quote. */
let failedRuns = 0;
const yahooRequestedAt = new Map<string, EpochMilliseconds>();

function hasPrice(ticker: string): boolean {
  return state.tvq[ticker]?.p != null;
}

/**
 * Returns the TradingView tickers to request for an instrument. Usually this is only its main ticker. The alternative
 * tickers are added if the main ticker has no price, and either TradingView has reported it as unknown or an
 * alternative already has a price.
 */
function listTickersOfQuote({ sym, alt = [] }: QuoteItem): string[] {
  const needsAlternatives = !hasPrice(sym) && (tv.notFound[sym] !== undefined || alt.some(hasPrice));
  return needsAlternatives ? [sym, ...alt] : [sym];
}

function listStocks() {
  const held = engine.idsNow();
  return engine.get()?.assets.filter((asset) => engine.isTv(asset) && (held.has(asset.id) || !asset.archived)) ?? [];
}

export function hasStockHoldings(): boolean {
  return listStocks().some(({ id }) => engine.idsNow().has(id));
}

function listWatchedTickers(): string[] {
  return Object.keys(state.watch).filter((ticker) => ticker && state.watch[ticker] === 'tv');
}

/** All TradingView tickers whose quotes are needed now. */
export function listTradingViewTickers(): string[] {
  return [
    ...new Set([
      ...getQuoteList()
        .filter(({ src }) => src === 'tv')
        .flatMap(listTickersOfQuote),
      ...[...listStocks(), ...listAssetsWithEnabledAlerts().filter(engine.isTv)].map((asset) => asset.tv ?? ''),
      ...listWatchedTickers(),
    ]),
  ].filter(Boolean);
}

function storeQuote(ticker: string, quote: TradingViewQuote, now: EpochMilliseconds): void {
  state.tvq[ticker] = quote;
  addPriceSample(ticker, quote, now);
}

/** Whether an asset is quoted in another currency, or in another unit such as pence, than the diary has stored. */
function hasWrongCurrency(asset: Asset): boolean {
  const quoted = state.tvq[asset.tv ?? '']?.cur;
  if (!quoted || getNonDollarFiatCurrency(asset)) return false;
  const [now, stored] = [convertToMajorCurrencyUnit(1, quoted), convertToMajorCurrencyUnit(1, asset.cur)];
  return now.cur !== stored.cur || now.p !== stored.p;
}

/**
 * Corrects the currency of assets whose symbol the user has typed, because only a quote tells in which currency they
 * are traded. Their past closing prices were converted from the wrong one, so they are looked up again.
 */
function correctAssetCurrencies(): void {
  const corrected = areAutomaticDiaryEditsAllowed() ? listStocks().filter(hasWrongCurrency) : [];
  if (corrected.length === 0) return;
  for (const asset of corrected) asset.cur = state.tvq[asset.tv ?? '']?.cur;
  engine.doubtCloses((id) => corrected.some((asset) => asset.id === id));
  engine.rebuild();
  saveDiaryLater();
}

async function fetchTradingViewQuotes(): Promise<void> {
  const tickers = listTradingViewTickers();
  if (tickers.length === 0) return;
  const answers = await tv.quotes(tickers);
  const now = Date.now();
  for (const [ticker, quote] of Object.entries(answers)) storeQuote(ticker, quote, now);
  savePriceSamplesIfDue();
  correctAssetCurrencies();
  correctYesterdaysStockClosingPrices();
  updateAssetPrices();
  refreshLiveFigures();
  emit('quotes');
}

function hasNoRecentQuote({ sym, alt = [] }: QuoteItem): boolean {
  return [sym, ...alt].every((ticker) => !hasPrice(ticker) || isOlderThan(state.tvq[ticker]?.ts, YAHOO_AFTER));
}

/**
 * Fetches quotes from Yahoo Finance for the instruments in the list of quotes that TradingView hasn't quoted recently.
 * These quotes are never used to price an asset.
 */
export async function fetchMissingQuotesFromYahoo(): Promise<void> {
  const now = Date.now();
  const symbols = getQuoteList().flatMap((item) =>
    item.src === 'tv' && item.yf && hasNoRecentQuote(item) ? [item.yf] : [],
  );
  const due = [...new Set(symbols)].filter((symbol) => isOlderThan(yahooRequestedAt.get(symbol), YAHOO_INTERVAL));
  for (const symbol of due) yahooRequestedAt.set(symbol, now);
  const answers = await Promise.allSettled(
    due.map(async (symbol) => {
      const quote = await yahoo.quote(symbol);
      storeQuote(`YF:${symbol}`, quote, quote.ts);
    }),
  );
  if (!answers.some(({ status }) => status === 'fulfilled')) return;
  refreshLiveFigures();
  emit('quotes');
}

async function fetchQuotes(): Promise<void> {
  try {
    await fetchTradingViewQuotes();
  } catch (error) {
    console.error('tv', error);
  }
  await fetchMissingQuotesFromYahoo();
}

async function runOnce(): Promise<void> {
  ranAt = Date.now();
  lastTickers = new Set(listTradingViewTickers());
  await waitAtMost(RUN_TIMEOUT, fetchQuotes());
  currentRun = null;
  failedRuns = hasRecentStockQuotes() ? 0 : failedRuns + 1;
  const first = [...lastTickers].filter((ticker) => !state.asked.has(ticker));
  recordMarketPollTimes(lastTickers, ranAt, hasRecentStockQuotes());
  if (first.some((ticker) => !hasPrice(ticker))) refreshLiveFigures();
  await refreshStockQuotesIfTickersAdded();
}

/**
 * Fetches quotes at once if tickers are needed that the last run didn't request, for example for a new asset or after
 * another portfolio was opened. Their last prices may be hours old.
 */
export async function refreshStockQuotesIfTickersAdded(): Promise<void> {
  if (!currentRun && listTradingViewTickers().some((ticker) => !lastTickers.has(ticker))) await updateStockQuotes();
}

/**
 * Fetches the quotes from TradingView, and missing ones from Yahoo Finance. A call during a run waits for that run.
 * Does nothing while the app is paused. While the app is in the tray, does nothing if the previous run was less than
 * 110 seconds ago.
 */
export async function updateStockQuotes(): Promise<void> {
  if (!currentRun && (state.paused || (isRunningInBackground() && !isOlderThan(ranAt, TRAY_INTERVAL)))) return;
  currentRun ??= runOnce();
  await currentRun;
}

/** Whether TradingView or Yahoo Finance has sent a quote in the last three minutes. */
export function hasRecentStockQuotes(): boolean {
  return Object.values(state.tvq).some((quote) => quote?.p != null && !isOlderThan(quote.ts, LONG_ABSENCE));
}

/**
 * Fetches the quotes from TradingView if the last run was more than three minutes ago, or to retry after a failed run.
 * The delay before a retry grows with each failure. Called at every price update.
 */
export async function refreshStockQuotesIfStale(): Promise<void> {
  if (currentRun || isOlderThan(ranAt, LONG_ABSENCE)) await updateStockQuotes();
  else if (failedRuns > 0 && isOlderThan(ranAt, getBackoffDelay(FIRST_RETRY_DELAY, failedRuns - 1, LONG_ABSENCE)))
    await updateStockQuotes();
}
