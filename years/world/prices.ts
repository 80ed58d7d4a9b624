/**
 * The true prices. They depend only on the asset and the time, and both the simulated sources and the reference ledger
 * use them.
 */
import { getPricePath } from '../../server/simulated/coins';
import { findByTicker, getInstrumentQuote } from '../../server/simulated/instruments';
import { SHARES, SPLITS } from './shares';

const DAY = 86_400_000;

/** In dollars. */
export function coinAt(coin: string, timestamp: number): number {
  return getPricePath(coin).at(timestamp);
}

/** The lowest and the highest price of a coin in a period. */
export function extremes(coin: string, from: number, to: number): { l: number; h: number } {
  return getPricePath(coin).bar(from, to);
}

function lastTrade(ticker: string, timestamp: number): number {
  const instrument = findByTicker(ticker);
  return (instrument && getInstrumentQuote(instrument, timestamp)?.c) ?? NaN;
}

/** The price in the currency in which the asset is quoted. */
function quotedAt(asset: string, timestamp: number): number {
  const { tv = '', cur, money } = SHARES[asset] ?? {};
  return money ? 1 : lastTrade(tv, timestamp) / (cur === 'GBX' ? 100 : 1);
}

/** The price in dollars. `exchangeRate` is the exchange rate of the asset's currency, in units per dollar. */
export function priceAt(asset: string, timestamp: number, exchangeRate: number): number {
  if (asset === 'USDT' || asset === 'USDC') return 1;
  return SHARES[asset] ? quotedAt(asset, timestamp) / exchangeRate : coinAt(asset, timestamp);
}

/** Cached, because all days are compared after each visit. */
const closes = new Map<string, number>();

/** The price in dollars at the end of a day, which is the user's midnight. */
export function closeOn(asset: string, day: string, midnight: number, exchangeRate: number): number {
  // One second earlier, because a split takes effect at midnight.
  const end = SHARES[asset] ? midnight - 1000 : midnight;
  // West of London a split takes effect before the user's day ends, but the app counts the new units only from the
  // next day on.
  const isEarly = ({ asset: one, at }: { asset: string; at: number }): boolean =>
    one === asset && at >= Date.parse(day) + DAY && at <= end;
  const name = `${asset} ${end}`;
  const close = closes.get(name) ?? priceAt(asset, end, 1) * (SPLITS.find(isEarly)?.ratio ?? 1);
  closes.set(name, close);
  return close / exchangeRate;
}
