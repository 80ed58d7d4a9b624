/** Checks that the income and the inflow of each month in the analytics are the sums of the days' figures. */
import type { Device } from '../../device/device';
import { getValueAndIncome, getInflowIn, type ReportedDay, getDayRate, createShownRateLookup } from '../reported-days';
import type { Findings } from './findings';

const sum = (amounts: readonly number[]): number => amounts.reduce((one, other) => one + other, 0);

export function checkMonths(
  findings: Findings,
  reportedDays: readonly ReportedDay[],
  app: Device['app'],
  currency: string,
): void {
  const all = app.listMonthFigures(currency);
  const shown = new Map(all.map((month) => [month.from.slice(0, 7), month]));
  // The income of the very first day is unknown, since there is no day before it.
  const [first, ...later] = reportedDays;
  const units = createShownRateLookup(currency, reportedDays);
  const moneyOf = (one: ReportedDay): number => getInflowIn(currency, one, units(one));
  for (const name of new Set(later.map(({ day }) => day.day.slice(0, 7)))) {
    const days = later.filter(({ day }) => day.day.startsWith(name));
    const [same, scale] = [Math.max(...days.map((day) => day.same)), Math.max(...days.map((day) => day.scale))];
    const income = sum(days.map((day) => getValueAndIncome(currency, day).income));
    const inMoney = scale * Math.max(...days.map(({ day }) => getDayRate(currency, day)));
    findings.day = name;
    findings.check(`income of the month in ${currency}`, shown.get(name)?.income, income, 2 * same, inMoney);
    if (first?.day.day.startsWith(name)) continue;
    findings.check(`money of the month in ${currency}`, shown.get(name)?.money, sum(days.map(moneyOf)), same, inMoney);
  }
  const came = reportedDays.map(moneyOf);
  const most = Math.max(0, ...came.map(Math.abs));
  findings.check(`money of all months in ${currency}`, sum(all.map(({ money }) => money)), sum(came), 0.005, most);
}
