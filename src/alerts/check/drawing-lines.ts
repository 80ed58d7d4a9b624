/** Finds the current prices of a drawing's lines and the current market price. */
import { CandleIndexConverter } from '../../charts/drawings/geometry/candle-index-converter';
import { findDrawing } from '../../charts/drawings/store/drawing-store';
import { type Drawing, getDrawingEnds } from '../../charts/drawings/tools/drawing';
import { getDrawingLinePricesAt } from '../../charts/drawings/tools/drawing-tools';
import type { StoredAlertRule } from '../../diary/document/alert-records';
import type { EpochMilliseconds } from '../../diary/types';
import { isTradingViewInstrument } from '../../market/archive/instruments';
import { getQuoteOrAssetPrice } from '../../market/archive/price-changes';
import { candles } from '../../market/candles';
import type { Instrument } from '../../market/types';
import { parseInstrumentKey } from '../rules/rule-subject';
import { isPriceFresh } from './fresh-prices';
import { memoizePerMinute } from './memoize-per-minute';
import type { DrawingLines } from './types';

/**
 * A drawing is assumed to span at least this many candles. The timeframe of the chart on which it was made is estimated
 * from this, because that timeframe isn't stored.
 */
const MIN_CANDLES_PER_DRAWING = 10;

const getCachedInstrument = memoizePerMinute<Instrument>();
const getCachedLines = memoizePerMinute<number[] | null>();

/**
 * The prices of a slanting line on a share's chart. Such a chart has no candles for nights and weekends, so the line
 * rises with each candle and not with each hour.
 * Returns null when the stored candles don't reach back to the drawing.
 */
function findLinePricesByCandle(drawing: Drawing, { key }: Instrument, now: EpochMilliseconds): number[] | null {
  const [a, b] = getDrawingEnds(drawing);
  const timeframe =
    candles.BASE.findLast((one) => Math.abs(b.t - a.t) >= MIN_CANDLES_PER_DRAWING * candles.TF[one].ms) ?? '1m';
  const stored = candles.rows(key, timeframe).map(([t]) => ({ t }));
  if (!stored[0] || stored[0].t > Math.min(a.t, b.t)) return null;
  const timeline = new CandleIndexConverter(stored, candles.TF[timeframe].ms);
  const [from, to] = [a, b].map(({ t, v }) => ({ t: timeline.idxOf(t), v }));
  return getDrawingLinePricesAt(
    { ...drawing, a: from, b: to },
    Math.min(Math.floor(timeline.idxOf(now)), stored.length - 1),
  );
}

export function getDrawingLines({ key = '', draw }: StoredAlertRule, now: EpochMilliseconds): DrawingLines | null {
  const drawing = findDrawing(key, draw);
  const market = parseInstrumentKey(key);
  if (!drawing || !market) return null;
  const instrument = getCachedInstrument(key, () => candles.instrument(market.src, market.sym));
  const quote = getQuoteOrAssetPrice(instrument);
  if (!quote || !(quote.p > 0) || !isPriceFresh(quote.ts)) return null;

  const [a, b] = getDrawingEnds(drawing);
  const points = [key, a.t, a.v, b.t, b.v, drawing.off].join();
  const pricesByTime = getDrawingLinePricesAt(drawing, now);
  // Candles are updated only for instruments that are held or in the quote list.
  const hasStoredCandles = instrument.assetId !== undefined || instrument.quote !== undefined;
  const usesCandleTimeline =
    pricesByTime.length > 0 && a.v !== b.v && isTradingViewInstrument(instrument) && hasStoredCandles;
  const pricesByCandle = usesCandleTimeline
    ? getCachedLines(`${drawing.type} ${points}`, () => findLinePricesByCandle(drawing, instrument, now))
    : null;
  return {
    shape: `${points} ${pricesByCandle ? 'candles' : 'time'}`,
    prices: pricesByCandle ?? pricesByTime,
    price: quote.p,
  };
}
