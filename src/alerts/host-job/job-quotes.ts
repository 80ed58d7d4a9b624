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

const RECORD = 'qz-job-unquoted';

/** Symbols without a quote when prices were last available. A start without a connection uses them. */
let unquoted: Set<unknown> | null = null;

const unquotedBefore = (): Set<unknown> => (unquoted ??= new Set(arrayOrEmpty(store.loadAux(RECORD))));

function note(sym: string, quotes: boolean): void {
  const known = unquotedBefore();
  if (known.has(sym) !== quotes) return;
  if (quotes) known.delete(sym);
  else known.add(sym);
  store.saveAux(RECORD, [...known]);
}

/** Whether the market is closed: its price is no longer updated, while others are. */
function isClosed(late: boolean | undefined): boolean {
  return Boolean(late) && Object.values(state.prices).some((price) => price?.src !== 'api' && !price?.late);
}

/**
 * Whether the exchange was unreachable when the average price was made. It then answered for no pair at all, so a
 * missing quote says nothing about this one.
 */
function isSilent(sym: string, ts: EpochMilliseconds | undefined): boolean {
  const hasAnswered = Object.values(state.quotes).some(
    (quote) => quote?.ts === ts && quote?.venues?.includes(DEFAULT_EXCHANGE),
  );
  return !hasAnswered && Boolean(ex.aggregateInfo(sym)?.failures.includes(DEFAULT_EXCHANGE));
}

/** Before the first prices after a start, the closed days and the stored symbols decide. */
export function isQuotedAtJobExchange(id: string, sym: string): boolean {
  if (Object.keys(state.prices).length === 0) return Boolean(engine.lastPrice(id)) && !unquotedBefore().has(sym);
  const { p, src, late, ts, venues = [] } = state.prices[id] ?? {};
  if (src === AVERAGE_EXCHANGE && isSilent(sym, ts)) return !unquotedBefore().has(sym);
  const here = venues.length === 0 || venues.includes(DEFAULT_EXCHANGE);
  const quotes = Boolean(p) && src !== 'api' && here && !isClosed(late);
  note(sym, quotes);
  return quotes;
}
