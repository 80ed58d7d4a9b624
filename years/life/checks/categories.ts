/** Checks that each category's value is the value of its holdings. */
import type { ReportedDay } from '../reported-days';
import type { Findings } from './findings';

export function checkCategories(findings: Findings, reportedDays: readonly ReportedDay[]): void {
  for (const { view, day, same, scale } of reportedDays) {
    findings.day = day.day;
    for (const [cat, units] of Object.entries(day.cats)) {
      // Holdings without a category aren't compared, because the app chooses a category for them.
      if (!cat) continue;
      const worth = Object.entries(units).reduce((sum, [asset, held]) => sum + held * (day.prices[asset] ?? 0), 0);
      findings.check(`worth of ${cat}`, view.cats?.[cat], worth, same, scale);
    }
  }
}
