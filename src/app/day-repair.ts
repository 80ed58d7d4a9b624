/** Corrects the prices of closed days when the hours behind them come later. */
import { engine } from '../diary/engine';
import type { Asset, Day } from '../diary/types';
import { series } from '../market/series';
import type { MarketKey } from '../market/types';
import { rerender } from './go';
import { refreshLive } from './refresh-live';
import { save } from './save';

let filling = false;

function keyOf(asset: Asset | null): MarketKey | null {
  return asset?.kind === 'market' && asset.sym && !engine.isTv(asset) ? engine.mk(asset) : null;
}

function show(): void {
  save();
  refreshLive({ noView: true });
  rerender();
}

/** A market whose hours aren't all there yet waits; a coin that nobody lists any more holds up no other. */
function readyMarkets(): Set<MarketKey> {
  const keys = series.marketAssets().map(keyOf).filter((key) => key !== null);
  return new Set(keys.filter((key) => series.hourlyReady(key)));
}

/** Once for every portfolio, and whenever hours of closed days have come. */
export function repairDays(): void {
  const settings = engine.get()?.settings;
  if (!settings || (!series.healed && settings['repair150'])) return;
  const ready = readyMarkets();
  if (ready.size === 0) return;
  series.healed = false;
  settings['repair150'] = true;
  const changed = engine.reprice((id: string, day: Day) => {
    const key = keyOf(engine.asset(id));
    return key && ready.has(key) ? series.dayClose(key, day) : null;
  });
  if (changed > 0) show();
}

/** An operation dated back into closed days brought an asset whose prices they lack. Answers how many were found. */
export async function fillDayPrices(): Promise<number> {
  const doc = engine.get();
  if (!doc || filling || engine.pricelessDays().length === 0) return 0;
  filling = true;
  await series.ensureHourly().catch(() => {});
  filling = false;
  if (engine.get() !== doc) return 0;
  const filled = engine.fillPrices((id: string, day: Day) => {
    const key = keyOf(engine.asset(id));
    return key ? series.dayClose(key, day) : null;
  });
  if (filled > 0) show();
  return filled;
}
