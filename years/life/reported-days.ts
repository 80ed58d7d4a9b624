/** Pairs each day that the app shows with the figures that the app should show for it. */
import type { Device } from '../device/device';
import type { ReferenceDay } from '../reference/reference-ledger';
import { getQuoteCurrency } from '../world/listed-assets';
import { type ExpectedDay, createExpectedDay, getInflow, type ShownDay } from './expected-day';
import type { UnknownFigures } from './unknown-figures';

/**
 * The allowed relative difference of a closing price: the average of several exchanges differs a little from each of
 * them.
 */
const PRICE_TOLERANCE = 0.0015;
/** The allowed relative difference of a live price, which may be some seconds old. */
const LIVE_PRICE_TOLERANCE = 0.005;

export interface ReportedDay {
  view: ShownDay;
  day: ExpectedDay;
  /** The last day before this one that the app shows. */
  before: ExpectedDay | null;
  /** Dollars brought in since `before`; `own` has the part that came as a national currency. */
  money: number;
  own: ReferenceDay['own'];
  /** The allowed difference of the figures, as a share of `scale`. */
  same: number;
  scale: number;
}

/** Returns the exchange rate of a currency on a day, as units per dollar. */
export function getDayRate(currency: string, { roubles, others }: ExpectedDay): number {
  return currency === 'RUB' ? roubles : (others[currency] ?? 1);
}

/**
 * Returns the inflow in a currency, converted at the exchange rate `units`. Money that was paid in this currency itself
 * counts with its exact amount.
 */
export function getInflowIn(
  currency: string,
  { money, own }: Pick<ReportedDay, 'money' | 'own'>,
  units: number,
): number {
  const same = own[currency];
  return same ? (money - same.dollars) * units + same.units : money * units;
}

/** Returns a function for the exchange rate of a day as screens use it: a day without a known rate has today's. */
export function createShownRateLookup(currency: string, told: readonly ReportedDay[]): (one: ReportedDay) => number {
  const now = told.at(-1);
  return ({ day }) => getDayRate(currency, day) || (now ? getDayRate(currency, now.day) : 0);
}

/**
 * Returns the value and the income of a day in a currency. The previous value is converted at the rate of its own day,
 * or at this day's rate if the other is unknown. If this day's rate is unknown, the income is 0.
 */
export function getValueAndIncome(currency: string, one: ReportedDay): { worth: number; income: number } {
  const { day, before } = one;
  const units = getDayRate(currency, day);
  const worth = day.worth * units;
  if (!before || !units) return { worth, income: 0 };
  return {
    worth,
    income: worth - before.worth * (getDayRate(currency, before) || units) - getInflowIn(currency, one, units),
  };
}

function addCurrencyFlows(one: ReferenceDay['own'], other: ReferenceDay['own']): ReferenceDay['own'] {
  const sums = { ...one };
  for (const [code, { units, dollars }] of Object.entries(other)) {
    const before = sums[code] ?? { units: 0, dollars: 0 };
    sums[code] = { units: before.units + units, dollars: before.dollars + dollars };
  }
  return sums;
}

/**
 * Returns all closed days, then today. If the app hasn't closed a day, `onUnclosedDay` is called with it, and its
 * inflow is added to that of the next day.
 */
export function listReportedDays(
  { QZ: { engine, app } }: Device['app'],
  days: readonly ReferenceDay[],
  unknown: UnknownFigures,
  onUnclosedDay: (day: string) => void,
): ReportedDay[] {
  if (!engine) throw new Error('The app has no diary');
  const today = days.at(-1)?.day ?? '';
  const views = new Map<string, ShownDay | null>(engine.views().map((view) => [view.d, view]));
  const stored = new Map(engine.get()?.days.map((record) => [record.d, record]));
  views.set(today, app?.live ?? null);
  const codes = engine.fiatCodes().filter((code) => code !== 'RUB');
  /**
   * Returns the currencies, apart from the ruble, for which a day needs exchange rates: those that the user displays,
   * and those in which the day's holdings are quoted.
   */
  const countedOn = ({ units }: ReferenceDay): string[] => {
    const held = new Set(Object.keys(units).flatMap((asset) => (units[asset] ? getQuoteCurrency(asset) : [])));
    return codes.filter((code) => held.has(code) || engine.ownCur(code));
  };
  const told: ReportedDay[] = [];
  let money = 0;
  let own: ReferenceDay['own'] = {};
  for (const one of days) {
    own = addCurrencyFlows(own, one.own);
    const before = told.at(-1)?.day ?? null;
    const view = views.get(one.day);
    if (!view) {
      onUnclosedDay(one.day);
      money += getInflow(one, engine.worthOn);
      continue;
    }
    const day = createExpectedDay(one, view, stored.get(one.day), unknown, countedOn(one), engine.worthOn);
    money += day.money;
    const scale = Math.max(day.worth, before?.worth ?? 0, Math.abs(money));
    told.push({
      view,
      day,
      before,
      money,
      own,
      same: one.day === today ? LIVE_PRICE_TOLERANCE : PRICE_TOLERANCE,
      scale,
    });
    money = 0;
    own = {};
  }
  return told;
}
