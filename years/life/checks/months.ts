/** What came and what was earned in each month is by how much its end is worth more than its beginning. */
import type { Device } from '../../device/device';
import { amountsIn, type Told, unitsIn } from '../told';
import type { Findings } from './findings';

export function months(found: Findings, told: readonly Told[], app: Device['app'], cur: string): void {
  const shown = new Map(app.months(cur).map((month) => [month.from.slice(0, 7), month]));
  // Nobody knows how the first day of all began.
  const [first, ...later] = told;
  for (const name of new Set(later.map(({ day }) => day.day.slice(0, 7)))) {
    const days = later.filter(({ day }) => day.day.startsWith(name));
    const [same, scale] = [Math.max(...days.map((day) => day.same)), Math.max(...days.map((day) => day.scale))];
    const sumOf = (of: 'income' | 'money'): number => days.reduce((sum, day) => sum + amountsIn(cur, day)[of], 0);
    const inMoney = scale * Math.max(...days.map(({ day }) => unitsIn(cur, day)));
    found.day = name;
    found.figure(`income of the month in ${cur}`, shown.get(name)?.income, sumOf('income'), 2 * same, inMoney);
    if (first?.day.day.startsWith(name)) continue;
    found.figure(`money of the month in ${cur}`, shown.get(name)?.money, sumOf('money'), same, inMoney);
  }
}
