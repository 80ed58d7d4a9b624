/**
 * The true prices. They depend only on the asset and the time, and both the simulated sources and the reference ledger
 * use them.
 */
import { getCoinPriceSeries } from '../../server/simulated/coins';
import { findInstrumentByTicker, getInstrumentQuote } from '../../server/simulated/instruments';
import { LISTED_ASSETS, SHARE_SPLITS } from './listed-assets';

const DAY_MS = 86_400_000;

/** In dollars. */
export function getCoinPrice(coin: string, timestamp: number): number {
  return getCoinPriceSeries(coin).at(timestamp);
}

/** The lowest and the highest price of a coin in a period. */
export function getPriceRange(coin: string, from: number, to: number): { l: number; h: number } {
  return getCoinPriceSeries(coin).bar(from, to);
}

function getLastTradePrice(ticker: string, timestamp: number): number {
  const instrument = findInstrumentByTicker(ticker);
  return (instrument && getInstrumentQuote(instrument, timestamp)?.c) ?? NaN;
}

/** The price in the currency in which the asset is quoted. */
function getQuotedPrice(asset: string, timestamp: number): number {
  const { tv = '', cur, money } = LISTED_ASSETS[asset] ?? {};
  return money ? 1 : getLastTradePrice(tv, timestamp) / (cur === 'GBX' ? 100 : 1);
}

/** The price in dollars. `exchangeRate` is the exchange rate of the asset's currency, in units per dollar. */
export function getDollarPrice(asset: string, timestamp: number, exchangeRate: number): number {
  if (asset === 'USDT' || asset === 'USDC') return 1;
  return LISTED_ASSETS[asset] ? getQuotedPrice(asset, timestamp) / exchangeRate : getCoinPrice(asset, timestamp);
}

/** Cached, because all days are compared after each visit. */
const closingPrices = new Map<string, number>();

/** The price in dollars at the end of a day, which is the user's midnight. */
export function getClosingPrice(asset: string, day: string, midnight: number, exchangeRate: number): number {
  // One second earlier, because a split takes effect at midnight.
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
