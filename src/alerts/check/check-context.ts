/** Collects the prices and portfolio figures of the running app by which rules are checked. */
import { engine } from '../../diary/engine';
import type { LiveView } from '../../diary/types';
import { getRuleAsset, getOpenPortfolioId } from '../rules/rule-subject';
import { getDrawingLines } from './drawing-lines';
import { move } from './price-move';
import { isAwaitingDayClose, isPortfolioValueReady } from './portfolio-readiness';
import {
  getFreshPriceInDollars,
  adjustClosingPriceForSplit,
  getMarketDayChange,
  isStockSplitSuspected,
} from './fresh-prices';
import type { RuleCheckContext } from './types';
import { adjustViewForMissedSplits } from './adjust-for-splits';

export function createRuleCheckContext(displayedView: LiveView | null): RuleCheckContext {
  const now = Date.now();
  const live = displayedView && adjustViewForMissedSplits(displayedView);
  return {
    now,
    portfolioId: getOpenPortfolioId(),
    live,
    isPortfolioValueReady: live !== null && isPortfolioValueReady(live),
    isAwaitingDayClose: live !== null && isAwaitingDayClose(live),
    getPrice: (rule) => getFreshPriceInDollars(getRuleAsset(rule)),
    getMarketDayChange: (rule) => getMarketDayChange(getRuleAsset(rule)),
    getMove: (rule) => move(rule, displayedView),
    getDrawingLines: (rule) => getDrawingLines(rule, now),
    isStockSplitSuspected,
    adjustClosingPriceForSplit,
    listPlanRows: (view) => engine.allocation(view).rows,
  };
}
