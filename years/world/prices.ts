/** What everything really costs: a function of its name and the moment alone. The sources and the truth both ask here. */
import { pathOf } from '../../server/simulated/coins';
import { officialRate } from '../../server/simulated/currencies';

const HOUR = 3_600_000;
const DAY = 24 * HOUR;

/** Dollars for a coin. */
export function coinAt(coin: string, moment: number): number {
  return pathOf(coin).at(moment);
}

/** Dollars for a unit of anything. */
export function priceAt(asset: string, moment: number): number {
  return asset === 'USDT' ? 1 : coinAt(asset, moment);
}

/** The bank's day begins at midnight in Moscow. */
const bankDay = (moment: number): string => new Date(moment + 3 * HOUR).toISOString().slice(0, 10);

/** Roubles for a dollar at the bank; at a weekend Friday's. */
export function bankRate(day: string): number {
  return officialRate('RUB', day).units;
}

/** What exchangers add to it: it changes slowly, within 1 and 4 %. */
function distance(day: string): number {
  return 1.025 + 0.015 * Math.sin(Date.parse(day) / DAY / 40);
}

/** Roubles that exchangers pay for a dollar. */
export function streetRate(day: string): number {
  return bankRate(day) * distance(day);
}

export function streetRateAt(moment: number): number {
  return streetRate(bankDay(moment));
}
