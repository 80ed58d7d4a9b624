import { state } from '../../../app/state';
import { engine } from '../../../diary/engine';
import type { Candle } from '../../model/types';
import { isQuotedInDollars, getChartUnitsPerDollar } from '../notes/find-assets';
import { dayStartMs } from '../../../foundation/time/days';

/** The diary's own prices of an asset as flat candles in the currency of its chart, for when no source answers. */
export function getDailyPriceCandles(assetId: string | undefined): Candle[] {
  const asset = assetId && engine.asset(assetId);
  if (!asset) return [];
  const today = getChartUnitsPerDollar(asset);
  return engine.allViews(state.live).flatMap((view) => {
    const rate = isQuotedInDollars(asset) ? 1 : engine.unitsAt(view, asset.cur ?? '') || today;
    const price = (view.a?.[asset.id]?.p ?? 0) * (rate ?? 0);
    return price > 0 ? [{ t: dayStartMs(view.d), o: price, h: price, l: price, c: price }] : [];
  });
}
