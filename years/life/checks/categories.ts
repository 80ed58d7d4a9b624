/** Checks that each category's value is the value of its holdings. */
import type { ReportedDay } from '../reported-days';
import type { Findings } from './findings';

export function categories(found: Findings, told: readonly ReportedDay[]): void {
  for (const { view, day, same, scale } of told) {
    found.day = day.day;
    for (const [cat, units] of Object.entries(day.cats)) {
      // Holdings without a category lie in one that the app has chosen.
      if (!cat) continue;
      const worth = Object.entries(units).reduce((sum, [asset, held]) => sum + held * (day.prices[asset] ?? 0), 0);
      found.figure(`worth of ${cat}`, view.cats?.[cat], worth, same, scale);
    }
  }
}
