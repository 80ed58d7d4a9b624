/** What today has earned: one answer for every place that tells it. */
import { engine } from '../../diary/engine';
import { heldMoney } from '../../diary/document/quote-money';
import { withoutCrumbs } from '../../diary/ledger/allocation';
import type { LiveView } from '../../diary/types';
import { state } from '../state';

export interface Today {
  /** Null until they are known. */
  income: number | null;
  ret: number | null;
}

const UNKNOWN: Today = { income: null, ret: null };

/** Money that is held needs no quote. */
function needsQuote(id: string): boolean {
  const asset = engine.asset(id);
  return asset?.kind === 'market' && !heldMoney(asset);
}

/** All that a market prices stands at old prices. */
export function isUnquoted(live: LiveView): boolean {
  const priced = Object.entries(live.a).filter(([id]) => needsQuote(id));
  return priced.length > 0 && priced.every(([, held]) => !held.live);
}

export function todayIn(live: LiveView, cur: string): Today {
  const income = state.catchingUp ? null : engine.pnlIn(live, cur);
  // Counted at its last closes for want of a quote: nobody knows that it stood still.
  if (income === null || (!withoutCrumbs(income) && isUnquoted(live))) return UNKNOWN;
  return { income, ret: engine.retIn(live, cur) };
}
