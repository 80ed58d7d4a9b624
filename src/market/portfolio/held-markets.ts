/** The markets whose hours the portfolio needs, and since when. */
import { isShownInBitcoin } from '../../diary/document/currencies';
import { engine } from '../../diary/engine';
import type { Asset } from '../../diary/types';
import { DAY } from '../../foundation/time/durations';
import { marketKey } from '../exchanges/exchanges';
import type { MarketKey } from '../types';
import { dayNow, dayStartMs } from '../../foundation/time/days';

let known: { rev: number; assets: Asset[] } = { rev: -1, assets: [] };

/** Everything priced by an exchange that is held now or was on any day. */
export function marketAssets(): Asset[] {
  const rev = engine.rev();
  if (known.rev !== rev) known = { rev, assets: everHeld() };
  return known.assets;
}

function everHeld(): Asset[] {
  const doc = engine.get();
  if (!doc) return [];
  const now = engine.qtyNow();
  const quoted = doc.assets.filter(({ kind, sym }) => kind === 'market' && sym);
  if (quoted.every(({ id }) => now[id])) return quoted;
  const once = engine.heldOnAnyDay();
  return quoted.filter(({ id }) => now[id] || once.has(id));
}

function keysOf(assets: readonly Asset[]): MarketKey[] {
  const keys = assets.map((asset) => engine.mk(asset));
  return [...new Set(keys)].filter((key) => key !== null);
}

export function listPortfolioMarkets(): MarketKey[] {
  return keysOf(marketAssets());
}

/** Those of what was held today, if only for a moment, and of bitcoin for who counts in it. */
export function listMarketsHeldToday(): MarketKey[] {
  const held = engine.idsNow();
  for (const { q } of engine.intraday(dayNow()) ?? []) for (const id in q) if (q[id]) held.add(id);
  if (wantsBtc()) held.add('BTC');
  const keys = keysOf(marketAssets().filter(({ id }) => held.has(id)));
  return wantsBtc() ? [...keys, btcKey()] : keys;
}

/** The local midnight that begins the portfolio's history. */
export function startMs(): number {
  const first = engine.firstAssetDay();
  return first ? dayStartMs(first) : Date.now() - DAY;
}

export function btcKey(): MarketKey {
  return marketKey('mexc', 'BTCUSDT');
}

export function wantsBtc(): boolean {
  const doc = engine.get();
  return doc !== null && isShownInBitcoin(doc.settings);
}
