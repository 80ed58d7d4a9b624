import { engine } from '../../diary/engine';
import type { Asset } from '../../diary/types';
import { marketKey } from '../../market/exchanges/exchanges';

function instrumentOf({ kind, source, sym, tv }: Partial<Asset>): string | null {
  if (kind === 'cash') return null;
  if (source === 'tv') return tv ? `tv:${tv.trim().toUpperCase()}` : null;
  return sym ? marketKey(source, sym.trim()) : null;
}

/**
 * The asset that stands for this instrument already, the archived ones last. It is bought again, never added a second
 * time: else each would have a row and an average price of its own, and neither could sell what both hold.
 */
export function findExistingAsset(wanted: Partial<Asset>): Asset | undefined {
  const instrument = instrumentOf(wanted);
  const same = instrument ? (engine.get()?.assets ?? []).filter((one) => instrumentOf(one) === instrument) : [];
  return same.find(({ archived }) => !archived) ?? same[0];
}
