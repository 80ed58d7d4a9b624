/** Compares everything that the app shows after a visit with the reference ledger. */
import type { Device } from '../device/device';
import type { TrueDay } from '../truth/ledger';
import { SeededRandom } from './seeded-random';
import { categories } from './checks/categories';
import { days } from './checks/days';
import { type Difference, Findings } from './checks/findings';
import { months } from './checks/months';
import { analytics, chart, rows, workbook } from './checks/screens';
import { today } from './checks/today';
import { reportedDaysOf } from './reported-days';
import type { UnknownFigures } from './unknown';

export type { Difference };

export class Comparer {
  constructor(private readonly unknown: UnknownFigures) {}

  first(app: Device['app'], trueDays: readonly TrueDay[]): Difference | null {
    const found = new Findings();
    const now = (found.day = trueDays.at(-1)?.day ?? '');
    if (app.QZ.cloud?.status().conflict) app.asked.push('Which data shall stay?');
    if (app.asked[0]) found.add('a question', app.asked[0], 'nothing to ask');
    const told = reportedDaysOf(app, trueDays, this.unknown, (day) => {
      found.day = day;
      if (day === now || !this.mayBeOpen(day)) found.add('the day itself', 'missing', 'known');
    });
    days(found, told);
    categories(found, told);
    const shown = Object.keys(told.at(-1)?.day.others ?? {}).filter((code) => app.QZ.engine?.ownCur(code));
    for (const cur of ['USD', 'RUB', ...shown]) {
      today(found, told, app, cur, this.unknown);
      months(found, told, app, cur);
      analytics(found, told, app, cur);
      chart(found, told, app, cur);
    }
    rows(found, told, app);
    // The choice depends on the day, so that a shortened scenario makes the same one.
    if (new SeededRandom(Date.parse(now)).is(0.2)) workbook(found, told, app);
    return found.first;
  }

  private mayBeOpen(day: string): boolean {
    return this.unknown.mayBe(day);
  }
}
