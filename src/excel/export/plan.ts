/** The sheet that compares the categories' planned weights with the actual ones on the period's last day. */
import type { AllocationRow } from '../../diary/figures/structure';
import { round } from '../../foundation/helpers';
import { sum } from '../../foundation/lists';
import { SHEET_NAMES, SHEET_LABELS } from '../monthly/layout';
import { formatCellReference } from '../write/references';
import type { Workbook } from '../write/workbook';
import { type ExportPeriod, getDayRubleRate } from './export-period';
import { formatLongRussianDate, formatRussianNumber } from './russian-format';
import {
  DOLLAR_CHANGE_FORMAT,
  RUBLE_FORMAT,
  RUBLE_CHANGE_FORMAT,
  DOLLAR_FORMAT,
  createNumberCellStyle,
  HEADER_STYLE,
  shouldWrapColumnHeader,
  getColumnWidthForHeader,
  NAVY,
  withRedNegatives,
  REMARK_STYLE,
  TOTAL_STYLE,
  TWO_LINE_ROW_HEIGHT,
} from './styles';

type Line = [
  label: string,
  fmt: string,
  of: (row: AllocationRow, rate: number) => number,
  added: boolean,
  /** Set for rows that are left out if no category has a planned weight. */
  needsPlan?: true,
];

/**
 * Not translated: the texts of workbooks are Russian in every language.
 * The rows of the table. Those with deviations have no total, because their sum is zero if the planned weights add up
 * to 100 %.
 */
const LINES: readonly Line[] = [
  [SHEET_LABELS.plan, '0%', ({ plan }) => plan, true],
  ['Соотношение (факт)', '0.0%', ({ share }) => share, true],
  ['Отклонение (%)', withRedNegatives('0.0%'), ({ plan, share }) => plan - share, false, true],
  ['Цена на данный момент (дол)', DOLLAR_FORMAT, ({ value }) => value, true],
  ['Цена на данный момент (руб)', RUBLE_FORMAT, ({ value }, rate) => value * rate, true],
  ['Цена по плану (дол)', DOLLAR_FORMAT, ({ planValue }) => planValue, true, true],
  ['Цена по плану (руб)', RUBLE_FORMAT, ({ planValue }, rate) => planValue * rate, true, true],
  ['Отклонение (дол)', DOLLAR_CHANGE_FORMAT, ({ devValue }) => devValue, false, true],
  ['Отклонение (руб)', RUBLE_CHANGE_FORMAT, ({ devValue }, rate) => devValue * rate, false, true],
];

// Not translated: the texts above and below the table are Russian in every language.
const TEXTS = {
  title: (day: string) => `Соотношение активов на ${day}`,
  dollar: (rate: string) => `Курс доллара: ${rate} ₽`,
  bitcoin: (price: string) => `BTC: ${price} $`,
};

/** Whether a weight isn't a whole percentage, such as 12.5%. */
const hasDecimalPercent = (weight: number): boolean => round(weight * 100, 1) % 1 !== 0;

const [LABEL_COLUMN, FIRST_CATEGORY_COLUMN] = [1, 2];
const [TITLE_ROW, NAME_ROW, FIRST_LINE_ROW, RATE_ROW] = [1, 2, 3, 13];

export function writePlannedAllocationSheet(workbook: Workbook, { plan, last }: ExportPeriod): void {
  const sheet = workbook.sheet(SHEET_NAMES.plan).width(0, 3).width(LABEL_COLUMN, 30);
  const rate = getDayRubleRate(last) ?? NaN;
  const totalColumn = FIRST_CATEGORY_COLUMN + plan.length;
  sheet.tab = 'D4AF37';
  sheet.set(TITLE_ROW, LABEL_COLUMN, TEXTS.title(formatLongRussianDate(last.d)), { bold: true, size: 13, color: NAVY });
  sheet
    .set(NAME_ROW, LABEL_COLUMN, null, HEADER_STYLE)
    .set(NAME_ROW, totalColumn, SHEET_LABELS.total, HEADER_STYLE)
    .width(totalColumn, 14);
  if (plan.some(({ name }) => shouldWrapColumnHeader(name))) sheet.heights.set(NAME_ROW, TWO_LINE_ROW_HEIGHT);
  for (const [i, { name }] of plan.entries())
    sheet
      .set(NAME_ROW, FIRST_CATEGORY_COLUMN + i, name, HEADER_STYLE)
      .width(FIRST_CATEGORY_COLUMN + i, getColumnWidthForHeader(name, 15));

  const hasPlan = plan.some((category) => category.plan > 0);
  const lines = LINES.filter(([, , , , needsPlan]) => hasPlan || !needsPlan);
  for (const [line, [label, usualFormat, of, isSummed]] of lines.entries()) {
    const row = FIRST_LINE_ROW + line;
    const fill = line % 2 ? 'F4F7FC' : 'FFFFFF';
    const values = plan.map((category) => of(category, rate));
    const fmt = usualFormat === '0%' && values.some(hasDecimalPercent) ? '0.0%' : usualFormat;
    const formula =
      isSummed && plan.length > 0
        ? `SUM(${formatCellReference(row, FIRST_CATEGORY_COLUMN)}:${formatCellReference(row, totalColumn - 1)})`
        : null;
    sheet.set(row, LABEL_COLUMN, label, { bold: true, border: true, fill });
    for (const [i, value] of values.entries())
      sheet.set(row, FIRST_CATEGORY_COLUMN + i, value, { ...createNumberCellStyle(fmt), fill });
    sheet.set(row, totalColumn, isSummed ? sum(values, (value) => value || 0) : null, { ...TOTAL_STYLE, fmt }, formula);
  }
  const rates = [
    rate > 0 && TEXTS.dollar(formatRussianNumber(rate, 2)),
    last.btcPx && TEXTS.bitcoin(formatRussianNumber(last.btcPx, 0)),
  ];
  sheet.set(RATE_ROW, LABEL_COLUMN, rates.filter(Boolean).join(' · '), REMARK_STYLE);
}
