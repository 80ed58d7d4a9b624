import { app } from '../../app/app';
import { engine } from '../../diary/engine';

/** The markets of the assets that a form shows: one that isn't held yet gets its price too. */
export class WatchedPrices {
  private readonly watched = new Map<string, () => void>();

  show(ids: readonly (string | undefined)[]): void {
    for (const id of ids) {
      const asset = engine.asset(id);
      if (!asset || asset.kind !== 'market' || this.watched.has(asset.id)) continue;
      const onTv = engine.isTv(asset);
      const key = onTv ? asset.tv : engine.mk(asset);
      if (!key) continue;
      this.watched.set(asset.id, app.watchMarket(key, onTv ? 'tv' : 'ex'));
      if (!app.prices[asset.id]) void (onTv ? app.tvTick() : app.tick(true));
    }
  }

  leave(): void {
    for (const end of this.watched.values()) end();
    this.watched.clear();
  }
}
