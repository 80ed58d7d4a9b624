/**
 * Which assets have a quote on the exchange that the background job polls. The job would count any other holding as
 * worth nothing.
 */
import { state } from '../../app/state';
import { engine } from '../../diary/engine';
import type { EpochMilliseconds } from '../../diary/types';
import { store } from '../../foundation/store';
import { arrayOrEmpty } from '../../foundation/type-guards';
import { ex } from '../../market/ex';
import { AVERAGE_EXCHANGE, DEFAULT_EXCHANGE } from '../../market/exchanges/exchanges';

const RECORD_NAME = 'qz-job-unquoted';

/**
 * The symbols that had no quote on the default exchange when their quotes were last checked. The list is stored,
 * because quotes can't be checked right after a start or while the exchange is unreachable. Null until the stored list
 * has been read.
 */
let unquotedSymbols: Set<unknown> | null = null;

const getUnquotedSymbols = (): Set<unknown> => (unquotedSymbols ??= new Set(arrayOrEmpty(store.loadAux(RECORD_NAME))));

function saveQuoteStatus(symbol: string, isQuoted: boolean): void {
  const storedSymbols = getUnquotedSymbols();
  if (storedSymbols.has(symbol) !== isQuoted) return;
  if (isQuoted) storedSymbols.delete(symbol);
  else storedSymbols.add(symbol);
  store.saveAux(RECORD_NAME, [...storedSymbols]);
}

/** Whether an asset's market is closed: the asset's price is no longer updated, while prices of other assets are. */
function isMarketClosed(isLate: boolean | undefined): boolean {
  return Boolean(isLate) && Object.values(state.prices).some((price) => price?.src !== 'api' && !price?.late);
}

/**
 * Whether the default exchange was unreachable when the average price was calculated. A missing quote then doesn't mean
 * that the exchange lacks this trading pair.
 */
function isExchangeUnreachable(symbol: string, ts: EpochMilliseconds | undefined): boolean {
  const hasAnswered = Object.values(state.quotes).some(
    (quote) => quote?.ts === ts && quote?.venues?.includes(DEFAULT_EXCHANGE),
  );
  return !hasAnswered && Boolean(ex.aggregateInfo(symbol)?.failures.includes(DEFAULT_EXCHANGE));
}

/**
 * Whether the default exchange has a quote of the asset. While this can't be checked, for example before the first
 * prices after a start, the result of the last check is used.
 */
export function isQuotedOnDefaultExchange(assetId: string, symbol: string): boolean {
  if (Object.keys(state.prices).length === 0)
    return Boolean(engine.lastPrice(assetId)) && !getUnquotedSymbols().has(symbol);
  const { p, src, late: isLate, ts, venues = [] } = state.prices[assetId] ?? {};
  if (src === AVERAGE_EXCHANGE && isExchangeUnreachable(engine.asset(assetId)?.sym ?? symbol, ts))
    return !getUnquotedSymbols().has(symbol);
  const isOnJobExchange = venues.length === 0 || venues.includes(DEFAULT_EXCHANGE);
  const isQuoted = Boolean(p) && src !== 'api' && isOnJobExchange && !isMarketClosed(isLate);
  saveQuoteStatus(symbol, isQuoted);
  return isQuoted;
}
