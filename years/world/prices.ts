/**
 * The true prices of the simulated market. They depend only on the asset and the time. The simulated data sources and
 * the reference ledger both use them.
 */
import { getCoinPriceSeries } from '../../server/simulated/coins';
import { findInstrumentByTicker, getInstrumentQuote } from '../../server/simulated/instruments';
import { LISTED_ASSETS, SHARE_SPLITS } from './listed-assets';

const DAY_MS = 86_400_000;

/** Returns the price of a coin in dollars. */
export function getCoinPrice(coin: string, timestamp: number): number {
  return getCoinPriceSeries(coin).at(timestamp);
}

/** Returns the lowest and the highest price of a coin in a period, in dollars. */
export function getPriceRange(coin: string, from: number, to: number): { l: number; h: number } {
  return getCoinPriceSeries(coin).bar(from, to);
}

function getLastTradePrice(ticker: string, timestamp: number): number {
  const instrument = findInstrumentByTicker(ticker);
  return (instrument && getInstrumentQuote(instrument, timestamp)?.c) ?? NaN;
}

/**
 * Returns the price in the currency in which the asset is quoted, with pounds instead of pence. For a national currency
 * this is 1.
 */
function getQuotedPrice(asset: string, timestamp: number): number {
  const { tv = '', cur, money } = LISTED_ASSETS[asset] ?? {};
  return money ? 1 : getLastTradePrice(tv, timestamp) / (cur === 'GBX' ? 100 : 1);
}

/**
 * Returns the price in dollars. `exchangeRate` is the rate of the currency in which the asset is quoted, in units per
 * dollar.
 */
export function getDollarPrice(asset: string, timestamp: number, exchangeRate: number): number {
  if (asset === 'USDT' || asset === 'USDC') return 1;
  return LISTED_ASSETS[asset] ? getQuotedPrice(asset, timestamp) / exchangeRate : getCoinPrice(asset, timestamp);
}

/** Caches closing prices before their conversion to dollars, because all days are compared after each visit. */
const closingPrices = new Map<string, number>();

/**
 * Returns the price in dollars at the end of a day. `midnight` is the moment at which the day ends in the user's time
 * zone, and `exchangeRate` is in units per dollar.
 */
export function getClosingPrice(asset: string, day: string, midnight: number, exchangeRate: number): number {
  // The price of a listed asset is taken one second before midnight, because a share split takes effect at midnight.
  const end = LISTED_ASSETS[asset] ? midnight - 1000 : midnight;
  // West of London a split takes effect before the user's day ends, but the app counts the new units only from the
  // next day on.
  const isEarly = ({ asset: one, at }: { asset: string; at: number }): boolean =>
    one === asset && at >= Date.parse(day) + DAY_MS && at <= end;
  const name = `${asset} ${end}`;
  const close = closingPrices.get(name) ?? getDollarPrice(asset, end, 1) * (SHARE_SPLITS.find(isEarly)?.ratio ?? 1);
  closingPrices.set(name, close);
  return close / exchangeRate;
}
