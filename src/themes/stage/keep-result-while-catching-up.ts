import { getDisplayCurrency } from '../../app/rates/display-currency';
import { state } from '../../app/state';
import { engine } from '../../diary/engine';
import type { AssetRow } from '../../diary/figures/asset-rows';
import { getOpenPortfolioId } from '../../diary/opening/open-diary';
import type { LiveView } from '../../diary/types';

/**
 * Wraps a function that computes a text or figure from today's price changes. These are the changes in the display
 * currency, as in the asset table on the same screen. While they aren't known yet, for example because earlier days are
 * still being closed, the last result is returned, so that the page's layout doesn't jump.
 */
export function keepResultWhileCatchingUp<News>(
  createResult: (rows: readonly AssetRow[]) => News,
): (live: LiveView) => News {
  let last: { portfolioId: string; news: News } | null = null;
  return (live) => {
    const portfolioId = getOpenPortfolioId();
    if (state.catchingUp && last && last.portfolioId === portfolioId) return last.news;
    const result = createResult(engine.assetRows(live, getDisplayCurrency()));
    if (!state.catchingUp) last = { portfolioId, news: result };
    return result;
  };
}
