/**
 * Creates two of the side panel's contents, which are implemented in other folders: the favourites and the community's
 * feed.
 */
import { updatePricesAndFigures } from '../../app/live/tick';
import { fetch24HourChanges } from '../../app/live/tickers';
import { getQuoteFigures } from '../../app/quotes/quote-display';
import { canOpenPage } from '../../app/pages/feature-access';
import { state } from '../../app/state';
import { type View, views } from '../../app/views';
import { ignoreFailure } from '../../foundation/time/waiting';
import { ex } from '../../market/ex';
import { getFavouriteKey } from '../favourites/favourites-model';
import { FavouritesPanel } from '../favourites/favourites-panel';
import { listFavouriteInstruments } from '../favourites/favourites-store';
import { getTabOptionsFromClick } from '../kit/events';
import { openChartInstrumentSearch } from '../search/instrument-search';
import type { InstrumentInfo } from '../tabs/instrument-info';
import type { PostPicture, CreateSidePanelContent } from './types';

/**
 * Loads the prices and 24-hour changes of coins that were just added to the favourites, instead of waiting for the next
 * regular update.
 */
function loadNewFavouritePrices(): void {
  const keys = listFavouriteInstruments().flatMap(({ src, sym }) => (src === 'tv' ? [] : ex.marketKey(src, sym)));
  const unknown = keys.filter((market) => state.quotes[market]?.ch24 == null);
  if (unknown.length > 0) ignoreFailure(fetch24HourChanges(unknown));
  void updatePricesAndFigures(true);
}

export const createFavouritesPanel: CreateSidePanelContent = (host, charts, disposables) => {
  const panel = new FavouritesPanel(host, {
    price(q) {
      const { p, ch, text } = getQuoteFigures(q);
      return { p, ch, text: p ? text : '—' };
    },
    active: () => getFavouriteKey(charts.getActiveCell().meta.market),
    open: (q, event) => charts.open({ q }, getTabOptionsFromClick(event)),
    pick(done) {
      const sheet = openChartInstrumentSearch(done, { favorites: true });
      disposables.add(() => sheet.close());
    },
    changed: loadNewFavouritePrices,
  });
  disposables.add(() => panel.destroy());
  const live = (): void => panel.live();
  return { onActiveChartChange: live, updatePrices: live, refresh: () => panel.refresh() };
};

interface FeedPanelHooks {
  coin(): { sym: string; name: string };
  shot(): Promise<PostPicture>;
}

interface CommunityView extends View {
  panel?(host: HTMLElement, hooks: FeedPanelHooks): { refresh(): void; destroy(): void };
}

const getCommunityView = (): CommunityView | undefined => views['voice'];

export function isCommunityFeedAvailable(): boolean {
  return getCommunityView()?.panel !== undefined && canOpenPage('voice');
}

function getPostCoin({ asset, market, title, name }: InstrumentInfo): ReturnType<FeedPanelHooks['coin']> {
  return { sym: asset || market.src === 'tv' ? title : market.sym, name };
}

export const createCommunityFeedPanel: CreateSidePanelContent = (host, charts, disposables) => {
  const panel = getCommunityView()?.panel?.(host, {
    coin: () => getPostCoin(charts.getActiveCell().meta),
    shot: () => charts.postPicture(),
  });
  disposables.add(() => panel?.destroy());
  return { onActiveChartChange: () => panel?.refresh() };
};
