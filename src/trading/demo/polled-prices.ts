/**
 * Requests a new price before a trade if the instrument's price is only polled. Between two polls another chart can
 * already show where the price is moving, so a trade at the old price would be unfair. The first price requested after
 * the click is used.
 */
import { app } from '../../app/app';
import { emit } from '../../foundation/bus';
import { getLastUsedCandleFeed, isTradingViewInstrument, YAHOO_FEED_PREFIX } from '../../market/archive/instruments';
import { candles } from '../../market/candles';
import { tv } from '../../market/shares/tv';
import { ticks } from '../../market/ticks';
import type { Instrument } from '../../market/types';
import { splitInstrumentKey } from './prices';

function getInstrumentByKey(key: string): Instrument | null {
  const parts = splitInstrumentKey(key);
  return parts && candles.instrument(...parts);
}

export function isPricePolled(instrumentKey: string): boolean {
  const instrument = getInstrumentByKey(instrumentKey);
  return instrument !== null && !ticks.supports(instrument);
}

/**
 * Requests a new price. Returns false if the instrument is unknown or TradingView returned no price. For an instrument
 * of a crypto exchange the result is true even if the exchange didn't answer.
 */
export async function refreshPolledPrice(instrumentKey: string): Promise<boolean> {
  const instrument = getInstrumentByKey(instrumentKey);
  if (!instrument) return false;
  if (!isTradingViewInstrument(instrument)) {
    // The run of the loop that is in progress may have requested its prices before the click, so a second run is
    // needed.
    await app.tick(true);
    await app.tick(true);
    return true;
  }
  const feeds = [...new Set([getLastUsedCandleFeed(instrument) ?? instrument.sym, instrument.sym])].filter(
    (feed) => !feed.startsWith(YAHOO_FEED_PREFIX),
  );
  const quotes = await tv.quotes(feeds);
  Object.assign(app.tvq, quotes);
  emit('quotes');
  return Object.keys(quotes).length > 0;
}
