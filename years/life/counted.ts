/** A true day in dollars, with the app's own figure wherever it says that it doesn't know the true one yet. */
import type { Device } from '../device/device';
import type { TrueDay } from '../truth/ledger';
import { isMoney, quotedIn } from '../world/shares';
import type { UnknownFigures } from './unknown';

type Engine = NonNullable<Device['app']['QZ']['engine']>;
type DayView = ReturnType<Engine['views']>[number];
type Live = NonNullable<ReturnType<Engine['liveView']>>;
export type View = Pick<DayView, 'usd' | 'rub' | 'flow' | 'pnl' | 'fx' | 'fxs' | 'cats'> & {
  a?: DayView['a'] | Live['a'];
};
/** A closed day as the diary keeps it; today has none. */
export type Stored = NonNullable<ReturnType<Engine['get']>>['days'][number];

export interface Counted {
  day: string;
  units: TrueDay['units'];
  cats: TrueDay['cats'];
  prices: Readonly<Record<string, number>>;
  worth: number;
  /** The same without asking what the app doesn't know yet. */
  trueWorth: number;
  money: number;
  roubles: number;
  /** For a dollar, in further money that the app counts in. */
  others: Readonly<Record<string, number>>;
}

function worthOf(units: TrueDay['units'], prices: Counted['prices']): number {
  return Object.entries(units).reduce((sum, [asset, held]) => sum + held * (prices[asset] ?? 0), 0);
}

/** Of a day that the app hasn't closed: what came without a price counts there for what the app takes it for so far. */
export function moneyOf({ day, money, unpriced, prices }: TrueDay, told: Engine['worthOn']): number {
  const priceOf = (asset: string): number => told(asset, day) || prices[asset]?.[0] || 0;
  return money + worthOf(unpriced, Object.fromEntries(Object.keys(unpriced).map((asset) => [asset, priceOf(asset)])));
}

function nearest(prices: readonly number[], told: number): number {
  return prices.reduce((best, price) => (Math.abs(price - told) < Math.abs(best - told) ? price : best));
}

/** A rate that another source stands in for is noted as half a day away: its own may still tell it. */
function tellsRate(code: string, { fx, fxs, fxAway }: Stored): boolean {
  return code === 'USD' || (Boolean(code === 'RUB' ? fx : fxs?.[code]) && (fxAway?.[code] ?? 0) % 1 === 0);
}

function tellsPrice(asset: string, view: View, stored: Stored | undefined): boolean {
  if (!stored) return Boolean((view.a?.[asset] as { live?: boolean } | undefined)?.live);
  if (!tellsRate(quotedIn(asset), stored)) return false;
  if (isMoney(asset)) return true;
  return Boolean(stored.assets?.[asset]?.p) && !stored.awaits?.includes(asset);
}

/** Of a running day and of a closed one other things are open: a share's close comes when its exchange's day is over. */
function moment(day: string, stored: Stored | undefined): string {
  return stored ? day : `${day} so far`;
}

/** A rate that the day doesn't have itself isn't known yet: what it shows belongs to another day. */
function rateOf(
  code: string,
  { day, rates }: TrueDay,
  view: View,
  stored: Stored | undefined,
  unknown: UnknownFigures,
): number {
  const told = view.fxs?.[code] ?? 0;
  const open = stored ? !tellsRate(code, stored) : !unknown.answered;
  if (open && unknown.mayBe(`${code} ${moment(day, stored)}`)) return told;
  return nearest(rates(code), told);
}

/** `codes`: of the further money. */
export function counted(
  day: TrueDay,
  view: View,
  stored: Stored | undefined,
  unknown: UnknownFigures,
  codes: readonly string[],
  worthOn: Engine['worthOn'],
): Counted {
  const when = moment(day.day, stored);
  const prices: Record<string, number> = {};
  const truePrices: Record<string, number> = {};
  for (const [asset, all] of Object.entries(day.prices)) {
    // What has left is in no list of the day any more, and its money still counts.
    const told = view.a?.[asset]?.p ?? (day.unpriced[asset] ? worthOn(asset, day.day) : 0);
    const open = asset !== 'USDT' && (stored || unknown.answered ? !tellsPrice(asset, view, stored) : true);
    // Of what nobody held then the next day's quotes have told nothing: a purchase may be dated back.
    const isHeld = Boolean(day.units[asset] || day.unpriced[asset]);
    const isUntold = stored !== undefined && isHeld && unknown.isUntold(asset, day.day);
    truePrices[asset] = isUntold ? told : nearest(all, told);
    prices[asset] = isUntold || (open && unknown.mayBe(`${asset} ${when}`)) ? told : nearest(all, told);
  }
  const rate = view.fx ?? 0;
  const openRate = stored ? !tellsRate('RUB', stored) : !unknown.answered;
  return {
    ...day,
    prices,
    money: day.money + worthOf(day.unpriced, prices),
    worth: worthOf(day.units, prices),
    trueWorth: worthOf(day.units, truePrices),
    roubles: openRate && unknown.mayBe(`roubles ${when}`) ? rate : nearest(day.rates('RUB'), rate),
    others: Object.fromEntries(codes.map((code) => [code, rateOf(code, day, view, stored, unknown)])),
  };
}
