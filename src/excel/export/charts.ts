/** The sheet with four charts, whose data are columns of the other sheets. */
import type { DayView } from '../../diary/types';
import { isoToExcelSerial } from '../../foundation/time/days';
import { FIRST_DAY_ROW, SHEET_NAMES, SHEET_LABELS } from '../monthly/layout';
import type { WorkbookChart } from '../write/chart';
import { quoteSheetName, formatCellReference } from '../write/references';
import type { Workbook } from '../write/workbook';
import { ensureHexColor } from '../write/xml';
import { getCategoryValueColumn, getDayCategoryValue } from './categories';
import { getValueInRubles, type ExportPeriod } from './export-period';
import { getFirstRowOfMonthlyResults, MONTH_FORMAT, calculateMonthlyResults, RESULTS_COLUMNS } from './results';
import { formatLongRussianDate } from './russian-format';
import { NAVY } from './styles';
import { TOTALS_COLUMNS } from './totals';

/**
 * The chart of income shows days for a period of up to this many months. For a longer period it shows months, because
 * so many days would be too dense to read.
 */
const MAX_MONTHS_WITH_DAILY_CHART = 3;

// Not translated: the texts of workbooks are Russian in every language.
function createMonthlyPnlChart(period: ExportPeriod): Pick<WorkbookChart, 'title' | 'cat' | 'series' | 'bars'> {
  const months = calculateMonthlyResults(period);
  const from = getFirstRowOfMonthlyResults(period);
  const range = (at: number): string =>
    `${quoteSheetName(SHEET_NAMES.results)}!${formatCellReference(from, at, true, true)}:${formatCellReference(from + months.length - 1, at, true, true)}`;
  return {
    title: 'Доход по месяцам, $',
    bars: true,
    cat: {
      ref: range(RESULTS_COLUMNS.dates),
      vals: months.map((month) => isoToExcelSerial(month.from)),
      fmt: MONTH_FORMAT,
    },
    series: [
      { name: 'Доход, $', color: '2E7D5B', ref: range(RESULTS_COLUMNS.income), vals: months.map(({ pnl }) => pnl) },
    ],
  };
}

const getDaySerial = ({ d }: DayView): number => isoToExcelSerial(d);

// Not translated: the texts of workbooks are Russian in every language.
export function writeChartsSheet(workbook: Workbook, period: ExportPeriod): void {
  const { rows, first, last, categories, getCategoryColor } = period;
  const sheet = workbook.sheet(SHEET_NAMES.charts);
  const range = (name: string, at: number, of: (day: DayView) => number | null | undefined) => ({
    ref: `${quoteSheetName(name)}!${formatCellReference(FIRST_DAY_ROW, at, true, true)}:${formatCellReference(FIRST_DAY_ROW + rows.length - 1, at, true, true)}`,
    vals: rows.map(of),
  });
  const days = range(SHEET_NAMES.totals, TOTALS_COLUMNS.dates, getDaySerial);
  const dollars = range(SHEET_NAMES.totals, TOTALS_COLUMNS.usd, ({ usd }) => usd);
  const rubles = range(SHEET_NAMES.totals, TOTALS_COLUMNS.rub, getValueInRubles);
  const incomes = range(SHEET_NAMES.totals, TOTALS_COLUMNS.usd + 1, ({ pnl }) => pnl);
  const yFmt = '#,##0';

  sheet.tab = 'FF4D5E';
  sheet.noGrid = true;
  sheet.set(0, 1, `Графики за период ${formatLongRussianDate(first.d)} — ${formatLongRussianDate(last.d)}`, {
    bold: true,
    size: 14,
    color: NAVY,
  });
  sheet.charts = [
    {
      title: 'Стоимость портфеля, $',
      anchor: { c1: 1, r1: 2, c2: 11, r2: 22 },
      cat: days,
      series: [{ name: 'Портфель, $', color: '2F80FF', ...dollars }],
      yFmt,
    },
    {
      title: 'Стоимость портфеля, ₽',
      anchor: { c1: 12, r1: 2, c2: 22, r2: 22 },
      cat: days,
      series: [{ name: 'Портфель, ₽', color: '2E7D5B', ...rubles }],
      yFmt,
    },
    {
      title: 'Категории, $',
      anchor: { c1: 1, r1: 24, c2: 22, r2: 46 },
      cat: range(SHEET_NAMES.categories, 0, getDaySerial),
      series: categories.map((name, place) => ({
        name,
        color: ensureHexColor(getCategoryColor(name)?.replace('#', ''), '7C8DB5'),
        width: 22_225,
        ...range(SHEET_NAMES.categories, getCategoryValueColumn(place), (day) => getDayCategoryValue(day, name)),
      })),
      yFmt,
    },
    {
      anchor: { c1: 1, r1: 48, c2: 22, r2: 66 },
      yFmt,
      ...(calculateMonthlyResults(period).length > MAX_MONTHS_WITH_DAILY_CHART
        ? createMonthlyPnlChart(period)
        : {
            title: 'Доход по дням, $',
            cat: days,
            series: [{ name: SHEET_LABELS.changeUsd, color: 'FF4D5E', width: 19_050, ...incomes }],
          }),
    },
  ];
}
