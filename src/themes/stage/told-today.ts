/** What a theme writes under the total of how the assets go today. */
import { state } from '../../app/state';
import { engine } from '../../diary/engine';
import type { AssetRow } from '../../diary/figures/asset-rows';
import type { LiveView } from '../../diary/types';

/**
 * Until today is known, what was told last still takes its place, or the page would jump: after a night yesterday closes first, and
 * for a moment no asset seems to have moved.
 */
export function toldToday<News>(tell: (rows: readonly AssetRow[]) => News): (live: LiveView) => News {
  let last: { pfId: string | undefined; news: News } | null = null;
  return (live) => {
    const pfId = engine.get()?.pfId;
    if (state.catchingUp && last && last.pfId === pfId) return last.news;
    const news = tell(engine.assetRows(live));
    if (!state.catchingUp) last = { pfId, news };
    return news;
  };
}
