/** What everything really costs: a function of its name and the moment alone. The sources and the truth both ask here. */
import { getPricePath } from '../../server/simulated/coins';
import { findByTicker, getInstrumentQuote } from '../../server/simulated/instruments';
import { SHARES, SPLITS } from './shares';

const DAY = 86_400_000;

/** Dollars for a coin. */
export function coinAt(coin: string, moment: number): number {
  return getPricePath(coin).at(moment);
}

/** The lowest and the highest price of a coin within a while. */
export function extremes(coin: string, from: number, to: number): { l: number; h: number } {
  return getPricePath(coin).bar(from, to);
}

function lastTrade(ticker: string, moment: number): number {
  const instrument = findByTicker(ticker);
  return (instrument && getInstrumentQuote(instrument, moment)?.c) ?? NaN;
}

/** At a moment, in the money that it is quoted in. */
function quotedAt(asset: string, moment: number): number {
  const { tv = '', cur, money } = SHARES[asset] ?? {};
  return money ? 1 : lastTrade(tv, moment) / (cur === 'GBX' ? 100 : 1);
}

/** Dollars for a unit at a moment. `units`: of its money for a dollar. */
export function priceAt(asset: string, moment: number, units: number): number {
  if (asset === 'USDT' || asset === 'USDC') return 1;
  return SHARES[asset] ? quotedAt(asset, moment) / units : coinAt(asset, moment);
}

/** After each visit all days are asked for again. */
const closes = new Map<string, number>();

/** Dollars for a unit at the end of a day, which is the person's midnight, whatever it is a unit of. */
export function closeOn(asset: string, day: string, midnight: number, units: number): number {
  // A second before its end: a split comes at a midnight.
  const end = SHARES[asset] ? midnight - 1000 : midnight;
  // West of London it comes before that day ends, and whoever holds the share counts the new ones from the next day on.
  const isEarly = ({ asset: one, at }: { asset: string; at: number }): boolean =>
    one === asset && at >= Date.parse(day) + DAY && at <= end;
  const name = `${asset} ${end}`;
  const close = closes.get(name) ?? priceAt(asset, end, 1) * (SPLITS.find(isEarly)?.ratio ?? 1);
  closes.set(name, close);
  return close / units;
}
