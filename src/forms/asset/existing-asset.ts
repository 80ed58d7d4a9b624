import { engine } from '../../diary/engine';
import type { Asset } from '../../diary/types';
import { getPricingMarketKey } from '../../market/exchanges/exchanges';

function getInstrumentKey({ kind, source, sym, tv }: Partial<Asset>): string | null {
  if (kind === 'cash') return null;
  if (source === 'tv') return tv ? `tv:${tv.trim().toUpperCase()}` : null;
  return sym ? getPricingMarketKey(source, sym.trim()) : null;
}

/**
 * Returns the diary's asset with the same instrument as `asset`, preferably one that isn't archived; undefined if there
 * is none. An instrument must not be added twice: its units would be split over two rows with an average price each.
 */
export function findAssetWithSameInstrument(asset: Partial<Asset>): Asset | undefined {
  const instrument = getInstrumentKey(asset);
  const matches = instrument ? (engine.get()?.assets ?? []).filter((one) => getInstrumentKey(one) === instrument) : [];
  return matches.find(({ archived }) => !archived) ?? matches[0];
}
