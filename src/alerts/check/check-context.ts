/** Collects the prices and portfolio figures of the running app by which rules are checked. */
import { engine } from '../../diary/engine';
import type { LiveView } from '../../diary/types';
import { getRuleAsset, getOpenPortfolioId } from '../rules/rule-subject';
import { getDrawingLines } from './drawing-lines';
import { move } from './price-move';
import { isAwaitingDayClose, isPortfolioPriced } from './portfolio-readiness';
import { getFreshPrice, adjustCloseForSplit, getMarketDayChange, isSplitSuspected } from './fresh-prices';
import type { CheckContext } from './types';
import { adjustViewForSplits } from './adjust-for-splits';

export function createCheckContext(displayedView: LiveView | null): CheckContext {
  const now = Date.now();
  const live = displayedView && adjustViewForSplits(displayedView);
  return {
    now,
    portfolioId: getOpenPortfolioId(),
    live,
    isPortfolioPriced: live !== null && isPortfolioPriced(live),
    isAwaitingDayClose: live !== null && isAwaitingDayClose(live),
    getPrice: (rule) => getFreshPrice(getRuleAsset(rule)),
    getMarketDayChange: (rule) => getMarketDayChange(getRuleAsset(rule)),
    getMove: (rule) => move(rule, displayedView),
    getDrawingLines: (rule) => getDrawingLines(rule, now),
    isSplitSuspected,
    adjustCloseForSplit,
    listPlanRows: (view) => engine.allocation(view).rows,
  };
}
