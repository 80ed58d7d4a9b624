import { state } from '../../app/state';
import { engine } from '../../diary/engine';
import type { AssetRow } from '../../diary/figures/asset-rows';
import type { LiveView } from '../../diary/types';

/**
 * Wraps a function that makes a text or figure from today's prices. While earlier days are still being closed, today's
 * changes aren't known; the last result is returned instead, so that the page doesn't jump.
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
