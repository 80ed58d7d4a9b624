import { updatePricesAndFigures } from '../../app/live/tick';
import { updateStockQuotes } from '../../app/live/tv-loop';
import { startPollingMarket } from '../../app/quotes/watched-markets';
import { state } from '../../app/state';
import { isPriceFreshEnoughToTrade } from '../../charts/widgets/asset/running-candle';
import { ex } from '../../market/ex';
import type { MarketSymbol } from './instrument-info';

/** Keeps a set of markets polled for one part of the workspace, such as the row of tabs or the visible tab. */
export class MarketPollingSubscription {
  private unsubscribers: (() => void)[] = [];
  private marketsKey = '';

  /**
   * Replaces the markets. New subscriptions start before the old ones end, so that polling isn't interrupted for
   * markets that stay.
   */
  set(markets: readonly MarketSymbol[]): void {
    const newKey = JSON.stringify(markets);
    if (newKey === this.marketsKey) return;
    this.marketsKey = newKey;
    const oldUnsubscribers = this.unsubscribers;
    this.unsubscribers = markets.map(({ src, sym }) =>
      src === 'tv' ? startPollingMarket(sym, 'tv') : startPollingMarket(ex.marketKey(src, sym)),
    );
    for (const unsubscribe of oldUnsubscribers) unsubscribe();
    if (markets.some(({ src }) => src === 'tv')) void updateStockQuotes();
    if (
      markets.some(
        ({ src, sym }) => src !== 'tv' && !isPriceFreshEnoughToTrade(state.quotes[ex.marketKey(src, sym)]?.ts),
      )
    )
      void updatePricesAndFigures();
  }
}
