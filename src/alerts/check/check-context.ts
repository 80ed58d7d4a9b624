/** Collects the prices and portfolio figures of the running app by which rules are checked. */
import { engine } from '../../diary/engine';
import type { LiveView } from '../../diary/types';
import { getRuleAsset, getOpenPortfolioId } from '../rules/subjects';
import { getDrawingLines } from './drawing-lines';
import { move } from './move';
import { isAwaitingDayClose, isPortfolioPriced } from './portfolio-readiness';
import { getFreshPrice, adjustCloseForSplit, getMarketDayChange, isSplitSuspected } from './fresh-prices';
import type { CheckContext } from './types';
import { adjustViewForSplits } from './adjust-for-splits';

export function createCheckContext(displayedView: LiveView | null): CheckContext {
  const now = Date.now();
  const live = displayedView && adjustViewForSplits(displayedView);
  return {
    now,
    pf: getOpenPortfolioId(),
    live,
    settled: live !== null && isPortfolioPriced(live),
    awaitsClose: live !== null && isAwaitingDayClose(live),
    price: (rule) => getFreshPrice(getRuleAsset(rule)),
    marketDay: (rule) => getMarketDayChange(getRuleAsset(rule)),
    move: (rule) => move(rule, displayedView),
    lines: (rule) => getDrawingLines(rule, now),
    mayBeSplit: isSplitSuspected,
    inNewUnits: adjustCloseForSplit,
    plan: (view) => engine.allocation(view).rows,
  };
}
