import { tick } from '../../app/live/tick';
import { tvTick } from '../../app/live/tv-loop';
import { subscribeToMarket } from '../../app/quotes/watched-markets';
import { state } from '../../app/state';
import { isFreshEnoughToTrade } from '../../charts/widgets/asset/running-candle';
import { ex } from '../../market/ex';
import type { MarketSymbol } from './instrument-info';

/** The markets that the price loops poll for the row of tabs, or for the tab on screen. */
export class PolledMarkets {
  private releases: (() => void)[] = [];
  private watched = '';

  /** The new ones are taken before the old ones are let go: what stays is never without a watcher. */
  set(markets: readonly MarketSymbol[]): void {
    const wanted = JSON.stringify(markets);
    if (wanted === this.watched) return;
    this.watched = wanted;
    const old = this.releases;
    this.releases = markets.map(({ src, sym }) =>
      src === 'tv' ? subscribeToMarket(sym, 'tv') : subscribeToMarket(ex.marketKey(src, sym)),
    );
    for (const release of old) release();
    if (markets.some(({ src }) => src === 'tv')) void tvTick();
    if (markets.some(({ src, sym }) => src !== 'tv' && !isFreshEnoughToTrade(state.quotes[ex.marketKey(src, sym)]?.ts)))
      void tick();
  }
}
