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
    const findings = new Findings();
    const now = (findings.day = trueDays.at(-1)?.day ?? '');
    if (app.QZ.cloud?.status().conflict) app.asked.push('Which data shall stay?');
    if (app.asked[0]) findings.add('a question', app.asked[0], 'nothing to ask');
    const reportedDays = reportedDaysOf(app, trueDays, this.unknown, (day) => {
      findings.day = day;
      if (day === now || !this.mayBeOpen(day)) findings.add('the day itself', 'missing', 'known');
    });
    days(findings, reportedDays);
    categories(findings, reportedDays);
    const shown = Object.keys(reportedDays.at(-1)?.day.others ?? {}).filter((code) => app.QZ.engine?.ownCur(code));
    for (const currency of ['USD', 'RUB', ...shown]) {
      today(findings, reportedDays, app, currency, this.unknown);
      months(findings, reportedDays, app, currency);
      analytics(findings, reportedDays, app, currency);
      chart(findings, reportedDays, app, currency);
    }
    rows(findings, reportedDays, app);
    // The choice depends on the day, so that a shortened scenario makes the same one.
    if (new SeededRandom(Date.parse(now)).is(0.2)) workbook(findings, reportedDays, app);
    return findings.first;
  }

  private mayBeOpen(day: string): boolean {
    return this.unknown.mayBe(day);
  }
}
