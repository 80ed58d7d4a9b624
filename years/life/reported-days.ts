/** The days that the app tells of, each beside the truth. */
import type { Device } from '../device/device';
import type { TrueDay } from '../truth/ledger';
import { quotedIn } from '../world/shares';
import { type Counted, counted, moneyOf, type View } from './counted';
import type { UnknownFigures } from './unknown';

/** Of a price: exchanges stand a little apart, so their average is no single one's price. */
const SAME = 0.0015;
/** Of a price of now: it may be some seconds old. */
const SAME_NOW = 0.005;

export interface ReportedDay {
  view: View;
  day: Counted;
  /** The day told before it. */
  before: Counted | null;
  /** Dollars brought in since then, and those of it that came as other money. */
  money: number;
  own: TrueDay['own'];
  /** How far its figures may be from the truth, as a part of what they are about. */
  same: number;
  scale: number;
}

/** Units of a money for a dollar on that day. */
export function unitsIn(cur: string, { roubles, others }: Counted): number {
  return cur === 'RUB' ? roubles : (others[cur] ?? 1);
}

/** The money brought in: what came as this very money counts its units, whatever its rate was at that moment. */
export function moneyIn(cur: string, { money, own }: Pick<ReportedDay, 'money' | 'own'>, units: number): number {
  const same = own[cur];
  return same ? (money - same.dollars) * units + same.units : money * units;
}

/** The same on a screen: an amount of a day whose rate nobody has told yet stands there at that of now. */
export function unitsShown(cur: string, told: readonly ReportedDay[]): (one: ReportedDay) => number {
  const now = told.at(-1);
  return ({ day }) => unitsIn(cur, day) || (now ? unitsIn(cur, now.day) : 0);
}

/**
 * What it all comes to in one money, each day at its own rate. While nobody has told that of a day, it has no income in this
 * money, and the next one that of its dollars.
 */
export function amountsIn(cur: string, one: ReportedDay): { worth: number; income: number } {
  const { day, before } = one;
  const units = unitsIn(cur, day);
  const worth = day.worth * units;
  if (!before || !units) return { worth, income: 0 };
  return { worth, income: worth - before.worth * (unitsIn(cur, before) || units) - moneyIn(cur, one, units) };
}

function joined(one: TrueDay['own'], other: TrueDay['own']): TrueDay['own'] {
  const sums = { ...one };
  for (const [code, { units, dollars }] of Object.entries(other)) {
    const before = sums[code] ?? { units: 0, dollars: 0 };
    sums[code] = { units: before.units + units, dollars: before.dollars + dollars };
  }
  return sums;
}

/** Closed days, then today. A day that isn't closed counts with the next one: `open` hears of it. */
export function reportedDaysOf(
  { QZ: { engine, app } }: Device['app'],
  days: readonly TrueDay[],
  unknown: UnknownFigures,
  open: (day: string) => void,
): ReportedDay[] {
  if (!engine) throw new Error('The app has no diary');
  const today = days.at(-1)?.day ?? '';
  const views = new Map<string, View | null>(engine.views().map((view) => [view.d, view]));
  const stored = new Map(engine.get()?.days.map((record) => [record.d, record]));
  views.set(today, app?.live ?? null);
  const codes = engine.fiatCodes().filter((code) => code !== 'RUB');
  /** What a day is counted in: money that is shown, and that of what is held then. */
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
      open(one.day);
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
