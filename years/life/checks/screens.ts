/** Checks that the asset table, the analytics, the chart and the workbook agree with the overview. */
import type { Device } from '../../device/device';
import { type ReportedDay, unitsIn, unitsShown } from '../reported-days';
import { EXACT, type Findings } from './findings';

/** In dollars. */
const CENT = 0.01;

const sum = (amounts: readonly (number | null)[]): number => amounts.reduce<number>((all, one) => all + (one ?? 0), 0);

/** The rows must add up to the table's totals, and these must equal the overview. */
export function rows(found: Findings, told: readonly ReportedDay[], app: Device['app']): void {
  const [shown, overview] = [app.assets(), app.overview('USD')];
  if (!shown || !overview) return;
  found.day = told.at(-1)?.day.day ?? '';
  found.figure('total of the assets', shown.worth, overview.worth ?? 0);
  found.figure('sum of the rows', sum(shown.rows.map(({ worth }) => worth)), shown.worth);
  if ((shown.day === null && overview.day === null) || told.length < 2) return;
  const scale = told.at(-1)?.scale;
  found.figure('day of the assets', shown.day, overview.day ?? 0, EXACT, scale);
  // Sold assets have no row if their change rounds to zero.
  found.figure('sum of the day in the rows', sum(shown.rows.map(({ day }) => day)), shown.day ?? 0, 1, CENT);
}

export function analytics(found: Findings, told: readonly ReportedDay[], app: Device['app'], cur: string): void {
  const ever = app.overview(cur)?.ever;
  if (ever == null) return;
  const now = told.at(-1)?.day;
  found.day = now?.day ?? '';
  // The overview updates this figure only when the difference would be visible.
  const scale = Math.max(1e-6 * Math.abs(ever), CENT * (now ? unitsIn(cur, now) : 1));
  found.figure(`all months in ${cur}`, sum(app.months(cur).map(({ income }) => income)), ever, 1, scale);
}

export function chart(found: Findings, told: readonly ReportedDay[], app: Device['app'], cur: string): void {
  const shown = app.chart(cur);
  if (!shown) return;
  const units = unitsShown(cur, told);
  for (const one of told) {
    const { view, day } = one;
    found.day = day.day;
    const own = cur === 'RUB' ? view.rub : view.usd * (cur === 'USD' ? 1 : (view.fxs?.[cur] ?? 0));
    const worth = own || view.usd * units(one);
    // The chart's values have six decimal places.
    found.figure(`chart in ${cur}`, shown.get(day.day), worth, 1e-6, Math.max(1, worth));
  }
}

export function workbook(found: Findings, told: readonly ReportedDay[], app: Device['app']): void {
  // A workbook with a single row isn't recognised as a table.
  if (told.length < 2) return;
  const written = app.workbook();
  const days = new Map(written.days.map((day) => [day.d, day]));
  for (const { view, day, scale } of told) {
    const row = days.get(day.day);
    found.day = day.day;
    found.figure('worth in the workbook', row?.usd, view.usd, EXACT, scale);
    found.figure('income in the workbook', row?.pnl, view.pnl ?? 0, EXACT, scale);
    if (view.rub) found.figure('roubles in the workbook', row?.rub, view.rub);
  }
  const shown = new Map(app.months('USD').map((month) => [month.from, month]));
  if (shown.size > 1 && written.months.length === 0) found.add('months of the workbook', 'missing', shown.size);
  for (const { from, income, money } of written.months) {
    const month = shown.get(from);
    found.day = from;
    found.figure('month of the workbook', income, month?.income ?? 0, 1e-6, told.at(-1)?.scale);
    found.figure('money of the month in the workbook', money, month?.money ?? 0, 1e-6, told.at(-1)?.scale);
  }
}
