/** What everything really costs: a function of its name and the moment alone. The sources and the truth both ask here. */
import { pathOf } from '../../server/simulated/coins';
import { byTicker, quoteOf } from '../../server/simulated/instruments';
import { roublesAt } from './roubles';
import { SHARES } from './shares';

const DAY = 86_400_000;

/** Dollars for a coin. */
export function coinAt(coin: string, moment: number): number {
  return pathOf(coin).at(moment);
}

/** The lowest and the highest price of a coin within a while. */
export function extremes(coin: string, from: number, to: number): { l: number; h: number } {
  return pathOf(coin).bar(from, to);
}

export function lastTrade(ticker: string, moment: number): number {
  const instrument = byTicker(ticker);
  return (instrument && quoteOf(instrument, moment)?.c) ?? NaN;
}

/** Dollars for a share at its exchange's last trade. */
function shareAt(share: string, moment: number, roubles: number): number {
  const { tv = '', cur = '' } = SHARES[share] ?? {};
  const money = { USD: 1, RUB: roubles, GBX: 100 * lastTrade('FX_IDC:USDGBP', moment) }[cur] ?? NaN;
  return lastTrade(tv, moment) / money;
}

/** Dollars for a unit of anything at a moment. */
export function priceAt(asset: string, moment: number, roubles = roublesAt(moment)): number {
  if (asset === 'USDT' || asset === 'USDC') return 1;
  return SHARES[asset] ? shareAt(asset, moment, roubles) : coinAt(asset, moment);
}

/** After each visit all days are asked for again. */
const closes = new Map<string, number>();

/** Dollars for a unit at the end of a day: a coin's is the person's midnight, a share's the close of its own exchange. */
export function closeOn(asset: string, day: string, midnight: number, roubles: number): number {
  const name = [asset, SHARES[asset] ? day : midnight, SHARES[asset]?.cur === 'RUB' && roubles].join(' ');
  let close = closes.get(name);
  // A second before its end: a split comes at a midnight.
  close ??= SHARES[asset] ? shareAt(asset, Date.parse(day) + DAY - 1000, roubles) : priceAt(asset, midnight);
  closes.set(name, close);
  return close;
}
