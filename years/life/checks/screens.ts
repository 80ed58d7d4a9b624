/**
 * Checks that the asset table, the analytics, the chart and the exported workbook agree with the overview and the
 * closed days.
 */
import type { Device } from '../../device/device';
import { type ReportedDay, getDayRate, createShownRateLookup } from '../reported-days';
import { ROUNDING_TOLERANCE, type Findings } from './findings';

const CENT = 0.01;

const sum = (amounts: readonly (number | null)[]): number => amounts.reduce<number>((all, one) => all + (one ?? 0), 0);

/** Checks that the rows of the asset table add up to its totals, and that the totals equal those of the overview. */
export function checkAssetTable(findings: Findings, reportedDays: readonly ReportedDay[], app: Device['app']): void {
  const [shown, overview] = [app.getAssetTable(), app.getOverview('USD')];
  if (!shown || !overview) return;
  findings.day = reportedDays.at(-1)?.day.day ?? '';
  findings.check('total of the assets', shown.worth, overview.worth ?? 0);
  findings.check('sum of the rows', sum(shown.rows.map(({ worth }) => worth)), shown.worth);
  if ((shown.day === null && overview.day === null) || reportedDays.length < 2) return;
  const scale = reportedDays.at(-1)?.scale;
  findings.check('day of the assets', shown.day, overview.day ?? 0, ROUNDING_TOLERANCE, scale);
  // Sold assets have no row if their change rounds to zero, so the sum of the rows may differ slightly.
  findings.check('sum of the day in the rows', sum(shown.rows.map(({ day }) => day)), shown.day ?? 0, 1, CENT);
}

export function checkAnalytics(
  findings: Findings,
  reportedDays: readonly ReportedDay[],
  app: Device['app'],
  currency: string,
): void {
  const ever = app.getOverview(currency)?.ever;
  if (ever == null) return;
  const now = reportedDays.at(-1)?.day;
  findings.day = now?.day ?? '';
  // The overview updates this figure only when the difference would be visible, so a small difference is allowed.
  const scale = Math.max(1e-6 * Math.abs(ever), CENT * (now ? getDayRate(currency, now) : 1));
  findings.check(
    `all months in ${currency}`,
    sum(app.listMonthFigures(currency).map(({ income }) => income)),
    ever,
    1,
    scale,
  );
}

export function checkPortfolioChart(
  findings: Findings,
  reportedDays: readonly ReportedDay[],
  app: Device['app'],
  currency: string,
): void {
  const shown = app.getPortfolioChart(currency);
  if (!shown) return;
  const units = createShownRateLookup(currency, reportedDays);
  for (const one of reportedDays) {
    const { view, day } = one;
    findings.day = day.day;
    const own = currency === 'RUB' ? view.rub : view.usd * (currency === 'USD' ? 1 : (view.fxs?.[currency] ?? 0));
    const worth = own || view.usd * units(one);
    // The chart's values have six decimal places.
    findings.check(`chart in ${currency}`, shown.get(day.day), worth, 1e-6, Math.max(1, worth));
  }
}

export function checkWorkbook(findings: Findings, reportedDays: readonly ReportedDay[], app: Device['app']): void {
  // A workbook with a single row isn't recognised as a table.
  if (reportedDays.length < 2) return;
  const written = app.exportWorkbook();
  const days = new Map(written.days.map((day) => [day.d, day]));
  for (const { view, day, scale } of reportedDays) {
    const row = days.get(day.day);
    findings.day = day.day;
    findings.check('worth in the workbook', row?.usd, view.usd, ROUNDING_TOLERANCE, scale);
    findings.check('income in the workbook', row?.pnl, view.pnl ?? 0, ROUNDING_TOLERANCE, scale);
    if (view.rub) findings.check('roubles in the workbook', row?.rub, view.rub);
  }
  const shown = new Map(app.listMonthFigures('USD').map((month) => [month.from, month]));
  if (shown.size > 1 && written.months.length === 0) findings.add('months of the workbook', 'missing', shown.size);
  for (const { from, income, money } of written.months) {
    const month = shown.get(from);
    findings.day = from;
    findings.check('month of the workbook', income, month?.income ?? 0, 1e-6, reportedDays.at(-1)?.scale);
    findings.check('money of the month in the workbook', money, month?.money ?? 0, 1e-6, reportedDays.at(-1)?.scale);
  }
}
