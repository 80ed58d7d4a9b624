/**
 * Corrects share prices in mixed units. London, Johannesburg and Tel Aviv quote shares in hundredths of their currency,
 * such as pence, but Yahoo Finance returns some of these prices in the whole currency, such as pounds. Without a
 * correction, a share would seem to lose nearly all its value and regain it the next day.
 */
import { DAY, SECOND } from '../../foundation/time/durations';
import { getValueAtPath } from '../../foundation/type-guards';
import { parseNumber, parseText } from '../exchanges/adapters/adapter';
import type { CandleRow } from '../types';

const CURRENCIES_WITH_MIXED_UNITS = new Set(['GBp', 'GBP', 'ZAc', 'ZAR', 'ILA', 'ILS']);
const MINOR_UNITS = 100;
/**
 * Two neighbouring prices count as being in different units if their ratio is 100, give or take this factor. Real
 * prices hardly ever change so much from one candle to the next.
 */
const MAX_RATIO_ERROR = 3;

const isAboutHundred = (ratio: number): boolean =>
  ratio > MINOR_UNITS / MAX_RATIO_ERROR && ratio < MINOR_UNITS * MAX_RATIO_ERROR;

/**
 * Converts a share's price to the units of the neighbouring price `known`, for example from pounds to pence. The units
 * count as different if one price is about a hundred times the other.
 */
function convertToUnitsOf(p: number, known: number): number {
  if (isAboutHundred(known / p)) return p * MINOR_UNITS;
  return isAboutHundred(p / known) ? p / MINOR_UNITS : p;
}

/**
 * Returns the price whose unit, for example pence, is used for all other prices. This is the current price, because
 * Yahoo's response states its unit. If there is no current price from within ten days of the last candle, the last
 * candle's close is used instead.
 */
function getPriceInKnownUnits(meta: unknown, last: CandleRow): number {
  const [now, tradedAt] = ['regularMarketPrice', 'regularMarketTime'].map((name) =>
    parseNumber(getValueAtPath(meta, name)),
  );
  return now && Math.abs((tradedAt ?? 0) * SECOND - last[0]) < 10 * DAY ? now : last[4];
}

/**
 * Converts all prices to the units of the latest price, for example all to pence. The rows must be in ascending order.
 * Rows in a currency without mixed units are returned unchanged.
 */
export function unifyPriceUnits(rows: CandleRow[], yahooMeta: unknown): CandleRow[] {
  const last = rows.at(-1);
  if (!last || !CURRENCIES_WITH_MIXED_UNITS.has(parseText(getValueAtPath(yahooMeta, 'currency')))) return rows;
  let known = getPriceInKnownUnits(yahooMeta, last);
  return rows
    .toReversed()
    .map(([t, open, high, low, close, volume]): CandleRow => {
      const [o = open, h = high, l = low, c = close] = [open, high, low, close].map((p) => convertToUnitsOf(p, known));
      known = c;
      return [t, o, Math.max(o, h, l, c), Math.min(o, h, l, c), c, volume];
    })
    .toReversed();
}
