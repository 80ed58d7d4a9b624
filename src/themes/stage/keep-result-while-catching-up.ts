import { state } from '../../app/state';
import { engine } from '../../diary/engine';
import type { AssetRow } from '../../diary/figures/asset-rows';
import type { LiveView } from '../../diary/types';

/**
 * Wraps a function that computes a text or figure from today's price changes. While these changes aren't known yet, for
 * example because earlier days are still being closed, the last result is returned, so that the page's layout doesn't
 * jump.
 */
export function keepResultWhileCatchingUp<News>(
  createResult: (rows: readonly AssetRow[]) => News,
): (live: LiveView) => News {
  let last: { pfId: string | undefined; news: News } | null = null;
  return (live) => {
    const pfId = engine.get()?.pfId;
    if (state.catchingUp && last && last.pfId === pfId) return last.news;
    const result = createResult(engine.assetRows(live));
    if (!state.catchingUp) last = { pfId, news: result };
    return result;
  };
}
