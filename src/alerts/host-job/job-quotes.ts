/** What the job's exchange quotes. The job takes all the rest for worthless. */
import { state } from '../../app/state';
import { engine } from '../../diary/engine';
import type { EpochMilliseconds } from '../../diary/types';
import { store } from '../../foundation/store';
import { arrayOrEmpty } from '../../foundation/type-guards';
import { ex } from '../../market/ex';
import { AVERAGE_EXCHANGE, DEFAULT_EXCHANGE } from '../../market/exchanges/exchanges';

const RECORD = 'qz-job-unquoted';

/** Symbols without a quote when prices were last there: a start that finds no connection has nothing else to go by. */
let unquoted: Set<unknown> | null = null;

const unquotedBefore = (): Set<unknown> => (unquoted ??= new Set(arrayOrEmpty(store.loadAux(RECORD))));

function note(sym: string, quotes: boolean): void {
  const known = unquotedBefore();
  if (known.has(sym) !== quotes) return;
  if (quotes) known.delete(sym);
  else known.add(sym);
  store.saveAux(RECORD, [...known]);
}

/** A price that stopped coming while others go on belongs to a closed market. */
function isClosed(late: boolean | undefined): boolean {
  return Boolean(late) && Object.values(state.prices).some((price) => price?.src !== 'api' && !price?.late);
}

/** At that moment it answered for no pair at all, and will quote again what it quoted before. */
function isSilent(sym: string, ts: EpochMilliseconds | undefined): boolean {
  const hasAnswered = Object.values(state.quotes).some(
    (quote) => quote?.ts === ts && quote?.venues?.includes(DEFAULT_EXCHANGE),
  );
  return !hasAnswered && Boolean(ex.aggregateInfo(sym)?.failures.includes(DEFAULT_EXCHANGE));
}

/** Before a start's first prices the closed days tell. */
export function isQuotedAtJobExchange(id: string, sym: string): boolean {
  if (Object.keys(state.prices).length === 0) return Boolean(engine.lastPrice(id)) && !unquotedBefore().has(sym);
  const { p, src, late, ts, venues = [] } = state.prices[id] ?? {};
  if (src === AVERAGE_EXCHANGE && isSilent(sym, ts)) return !unquotedBefore().has(sym);
  const here = venues.length === 0 || venues.includes(DEFAULT_EXCHANGE);
  const quotes = Boolean(p) && src !== 'api' && here && !isClosed(late);
  note(sym, quotes);
  return quotes;
}
