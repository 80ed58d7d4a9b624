/** What everything really costs: a function of its name and the moment alone. The sources and the truth both ask here. */
import { pathOf } from '../../server/simulated/coins';
import { officialRate } from '../../server/simulated/currencies';
import { byTicker, quoteOf } from '../../server/simulated/instruments';
import { SHARES } from './shares';

const HOUR = 3_600_000;
const DAY = 24 * HOUR;

/** Dollars for a coin. */
export function coinAt(coin: string, moment: number): number {
  return pathOf(coin).at(moment);
}

/** The bank's day begins at midnight in Moscow. */
const bankDay = (moment: number): string => new Date(moment + 3 * HOUR).toISOString().slice(0, 10);

/** What exchangers add to the bank's rate: it changes slowly, within 1 and 4 %. */
function distance(day: string): number {
  return 1.025 + 0.015 * Math.sin(Date.parse(day) / DAY / 40);
}

/** Roubles that exchangers pay for a dollar; at a weekend the bank still has Friday's rate. */
export function roublesOn(day: string): number {
  return officialRate('RUB', day).units * distance(day);
}

export function roublesAt(moment: number): number {
  return roublesOn(bankDay(moment));
}

function lastTrade(ticker: string, moment: number): number {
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
export function priceAt(asset: string, moment: number): number {
  if (asset === 'USDT') return 1;
  return SHARES[asset] ? shareAt(asset, moment, roublesAt(moment)) : coinAt(asset, moment);
}

/** Dollars for a unit at the end of a day: a coin's is the person's midnight, a share's the close of its own exchange. */
export function closeOn(asset: string, day: string, midnight: number): number {
  return SHARES[asset] ? shareAt(asset, Date.parse(day) + DAY, roublesOn(day)) : priceAt(asset, midnight);
}
