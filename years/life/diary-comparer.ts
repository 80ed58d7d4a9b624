/** Compares the figures that the app shows after a visit with the reference ledger. */
import type { Device } from '../device/device';
import type { ReferenceDay } from '../reference/reference-ledger';
import { SeededRandom } from './seeded-random';
import { checkCategories } from './checks/categories';
import { checkDays } from './checks/days';
import { type Difference, Findings } from './checks/findings';
import { checkMonths } from './checks/months';
import { checkAnalytics, checkPortfolioChart, checkAssetTable, checkWorkbook } from './checks/screens';
import { checkToday } from './checks/today';
import { listReportedDays } from './reported-days';
import type { UnknownFigures } from './unknown-figures';

export type { Difference };

export class DiaryComparer {
  constructor(private readonly unknown: UnknownFigures) {}

  findFirstDifference(app: Device['app'], trueDays: readonly ReferenceDay[]): Difference | null {
    const findings = new Findings();
    const now = (findings.day = trueDays.at(-1)?.day ?? '');
    if (app.QZ.cloud?.status().conflict) app.askedQuestions.push('Which data shall stay?');
    if (app.askedQuestions[0]) findings.add('a question', app.askedQuestions[0], 'nothing to ask');
    const reportedDays = listReportedDays(app, trueDays, this.unknown, (day) => {
      findings.day = day;
      if (day === now || !this.mayBeUnclosed(day)) findings.add('the day itself', 'missing', 'known');
    });
    checkDays(findings, reportedDays);
    checkCategories(findings, reportedDays);
    const shown = Object.keys(reportedDays.at(-1)?.day.others ?? {}).filter((code) => app.QZ.engine?.ownCur(code));
    for (const currency of ['USD', 'RUB', ...shown]) {
      checkToday(findings, reportedDays, app, currency, this.unknown);
      checkMonths(findings, reportedDays, app, currency);
      checkAnalytics(findings, reportedDays, app, currency);
      checkPortfolioChart(findings, reportedDays, app, currency);
    }
    checkAssetTable(findings, reportedDays, app);
    // The random choice depends only on the day, so that a shortened scenario makes the same one.
    if (new SeededRandom(Date.parse(now)).is(0.2)) checkWorkbook(findings, reportedDays, app);
    return findings.first;
  }

  private mayBeUnclosed(day: string): boolean {
    return this.unknown.canBeUnknown(day);
  }
}
