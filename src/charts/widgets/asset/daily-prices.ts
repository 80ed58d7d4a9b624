import { state } from '../../../app/state';
import { AFTER_ALL_DAYS } from '../../../diary/document/diary-index';
import { engine } from '../../../diary/engine';
import { requireComputedDiary } from '../../../diary/opening/open-diary';
import type { Candle } from '../../model/types';
import { isQuotedInDollars, getChartCurrencyPerDollar } from '../annotations/find-assets';
import { getStartOfDay } from '../../../foundation/time/days';

/**
 * Returns the diary's daily prices of an asset as candles in the currency of its chart. They are shown when no data
 * source is available. Like other candles, they are adjusted for share splits.
 */
export function getDailyPriceCandles(assetId: string | undefined): Candle[] {
  const asset = assetId && engine.asset(assetId);
  if (!asset) return [];
  const currentRate = getChartCurrencyPerDollar(asset);
  const { splits } = requireComputedDiary().index;
  return engine.allViews(state.live).flatMap((view) => {
    const rate = isQuotedInDollars(asset) ? 1 : engine.unitsAt(view, asset.cur ?? '') || currentRate;
    const dollars = splits.adjustPrice(asset.id, { d: view.d, p: view.a?.[asset.id]?.p ?? 0 }, AFTER_ALL_DAYS);
    const price = dollars * (rate ?? 0);
    return price > 0 ? [{ t: getStartOfDay(view.d), o: price, h: price, l: price, c: price }] : [];
  });
}
