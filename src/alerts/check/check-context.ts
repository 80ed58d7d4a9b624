/** Collects the prices and portfolio figures that are needed to check alert rules. */
import { areCategoriesEnabled } from '../../app/pages/tabs';
import { engine } from '../../diary/engine';
import { getOpenPortfolioId } from '../../diary/opening/open-diary';
import type { LiveView } from '../../diary/types';
import { getRuleAssetOrSubstitute } from '../rules/rule-subject';
import { getDrawingLines } from './drawing-lines';
import { getPriceMove } from './price-move';
import { isWaitingForUnclosedDays, isPortfolioValueReady } from './portfolio-readiness';
import {
  getFreshPriceInDollars,
  adjustClosingPriceForSplit,
  getMarketDayChangeFraction,
  isRuleStockSplitSuspected,
  isRuleStockUntradedAfter,
} from './fresh-prices';
import type { RuleCheckContext } from './types';
import { adjustLiveViewForMissedSplits } from './adjust-for-splits';

export function createRuleCheckContext(displayedView: LiveView | null): RuleCheckContext {
  const now = Date.now();
  const live = displayedView && adjustLiveViewForMissedSplits(displayedView);
  return {
    now,
    portfolioId: getOpenPortfolioId(),
    live,
    isPortfolioValueReady: live !== null && isPortfolioValueReady(live),
    isAwaitingDayClose: live !== null && isWaitingForUnclosedDays(live),
    getPrice: (rule) => getFreshPriceInDollars(getRuleAssetOrSubstitute(rule)),
    getMarketDayChange: (rule) => getMarketDayChangeFraction(getRuleAssetOrSubstitute(rule)),
    getMove: (rule) => getPriceMove(rule, displayedView),
    getDrawingLines: (rule) => getDrawingLines(rule, now),
    isStockUntradedAfter: isRuleStockUntradedAfter,
    isStockSplitSuspected: isRuleStockSplitSuspected,
    adjustClosingPriceForSplit,
    listPlanRows: (view) => (areCategoriesEnabled() ? engine.allocation(view).rows : []),
  };
}
