/** The running app as the check sees it. */
import { engine } from '../../diary/engine';
import type { LiveView } from '../../diary/types';
import { assetOf, openPortfolio } from '../rules/subjects';
import { linesOf } from './lines';
import { move } from './move';
import { awaitsClose, isSettled } from './portfolio';
import { currentPrice, inNewUnits, marketDay, mayBeSplit } from './prices';
import type { Facts } from './types';
import { withSplits } from './with-splits';

export function factsOf(shown: LiveView | null): Facts {
  const now = Date.now();
  const live = shown && withSplits(shown);
  return {
    now,
    pf: openPortfolio(),
    live,
    settled: live !== null && isSettled(live),
    awaitsClose: live !== null && awaitsClose(live),
    price: (rule) => currentPrice(assetOf(rule)),
    marketDay: (rule) => marketDay(assetOf(rule)),
    move: (rule) => move(rule, shown),
    lines: (rule) => linesOf(rule, now),
    mayBeSplit,
    inNewUnits,
    plan: (view) => engine.allocation(view).rows,
  };
}
