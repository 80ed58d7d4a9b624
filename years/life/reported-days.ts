/** Each day that the app shows, paired with the figures that it should have. */
import type { Device } from '../device/device';
import type { TrueDay } from '../truth/ledger';
import { quotedIn } from '../world/shares';
import { type Counted, counted, moneyOf, type View } from './counted';
import type { UnknownFigures } from './unknown';

/**
 * The allowed relative difference of a closing price: the average of several exchanges differs a little from each of
 * them.
 */
const SAME = 0.0015;
/** The allowed relative difference of a live price, which may be some seconds old. */
const SAME_NOW = 0.005;

export interface ReportedDay {
  view: View;
  day: Counted;
  /** The last day before this one that the app shows. */
  before: Counted | null;
  /** Dollars brought in since `before`; `own` has the part that came as a national currency. */
  money: number;
  own: TrueDay['own'];
  /** The allowed difference of the figures, as a share of `scale`. */
  same: number;
  scale: number;
}

/** Units of a currency per dollar on that day. */
export function unitsIn(currency: string, { roubles, others }: Counted): number {
  return currency === 'RUB' ? roubles : (others[currency] ?? 1);
}

/**
 * The inflow in a currency. What was paid in this currency counts with its own units, whatever the exchange rate was.
 */
export function moneyIn(currency: string, { money, own }: Pick<ReportedDay, 'money' | 'own'>, units: number): number {
  const same = own[currency];
  return same ? (money - same.dollars) * units + same.units : money * units;
}

/** Returns a function for the exchange rate of a day as screens use it: a day without a known rate has today's. */
export function unitsShown(currency: string, told: readonly ReportedDay[]): (one: ReportedDay) => number {
  const now = told.at(-1);
  return ({ day }) => unitsIn(currency, day) || (now ? unitsIn(currency, now.day) : 0);
}

/**
 * The value and the income of a day in a currency, at the rates of the day and the one before it.
 * A day without a known rate has no income in this currency. The next day then counts both at its own rate.
 */
export function amountsIn(currency: string, one: ReportedDay): { worth: number; income: number } {
  const { day, before } = one;
  const units = unitsIn(currency, day);
  const worth = day.worth * units;
  if (!before || !units) return { worth, income: 0 };
  return { worth, income: worth - before.worth * (unitsIn(currency, before) || units) - moneyIn(currency, one, units) };
}

function joined(one: TrueDay['own'], other: TrueDay['own']): TrueDay['own'] {
  const sums = { ...one };
  for (const [code, { units, dollars }] of Object.entries(other)) {
    const before = sums[code] ?? { units: 0, dollars: 0 };
    sums[code] = { units: before.units + units, dollars: before.dollars + dollars };
  }
  return sums;
}

/**
 * Returns all closed days, then today. The inflow of a day that isn't closed counts for the next one; `onUnclosedDay` is called
 * with such a day.
 */
export function reportedDaysOf(
  { QZ: { engine, app } }: Device['app'],
  days: readonly TrueDay[],
  unknown: UnknownFigures,
  onUnclosedDay: (day: string) => void,
): ReportedDay[] {
  if (!engine) throw new Error('The app has no diary');
  const today = days.at(-1)?.day ?? '';
  const views = new Map<string, View | null>(engine.views().map((view) => [view.d, view]));
  const stored = new Map(engine.get()?.days.map((record) => [record.d, record]));
  views.set(today, app?.live ?? null);
  const codes = engine.fiatCodes().filter((code) => code !== 'RUB');
  /** The currencies that a day needs rates for: the displayed ones, and those in which its holdings are quoted. */
  const countedOn = ({ units }: TrueDay): string[] => {
    const held = new Set(Object.keys(units).flatMap((asset) => (units[asset] ? quotedIn(asset) : [])));
    return codes.filter((code) => held.has(code) || engine.ownCur(code));
  };
  const told: ReportedDay[] = [];
  let money = 0;
  let own: TrueDay['own'] = {};
  for (const one of days) {
    own = joined(own, one.own);
    const before = told.at(-1)?.day ?? null;
    const view = views.get(one.day);
    if (!view) {
      onUnclosedDay(one.day);
      money += moneyOf(one, engine.worthOn);
      continue;
    }
    const day = counted(one, view, stored.get(one.day), unknown, countedOn(one), engine.worthOn);
    money += day.money;
    const scale = Math.max(day.worth, before?.worth ?? 0, Math.abs(money));
    told.push({ view, day, before, money, own, same: one.day === today ? SAME_NOW : SAME, scale });
    money = 0;
    own = {};
  }
  return told;
}
