/** Cell styles and number formats of the exported workbook, which looks like the user's monthly reports. */
import type { CellStyle } from '../write/styles';

export const NAVY = '1F3864';

export const HEADER_STYLE: CellStyle = {
  bold: true,
  color: 'FFFFFF',
  fill: NAVY,
  align: 'center',
  valign: 'center',
  wrap: true,
  border: true,
  borderColor: '2B4C8C',
};
export const SECONDARY_HEADER_STYLE: CellStyle = {
  bold: true,
  color: NAVY,
  fill: 'D9E2F3',
  align: 'center',
  border: true,
  wrap: true,
};
export const DATE_STYLE: CellStyle = Object.freeze({ fmt: 'dd.mm.yyyy', align: 'center', border: true });
export const TOTAL_STYLE: CellStyle = { bold: true, fill: 'EEF2FA', border: true };
export const REMARK_STYLE: CellStyle = { italic: true, color: '5B6B88' };

/** The style of a title across several columns. */
export function createTitleStyle(fill = NAVY): CellStyle {
  return { bold: true, color: 'FFFFFF', fill, align: 'center' };
}

export function createNumberCellStyle(numberFormat: string): CellStyle {
  return Object.freeze({ fmt: numberFormat, border: true });
}

export function withRedNegatives(numberFormat: string): string {
  return `${numberFormat};[Red]-${numberFormat}`;
}

/** Names with up to this many characters always stay on one line. */
const MAX_ONE_LINE_LENGTH = 18;
export const TWO_LINE_ROW_HEIGHT = 30;

/** Whether a name is broken into two lines, because one line would make its column too wide. */
export function shouldWrapColumnHeader(name: string): boolean {
  return name.length > MAX_ONE_LINE_LENGTH && /\s/.test(name);
}

/** The width that a column needs for its name. A name that doesn't fit would be cut off at both ends. */
export function getColumnWidthForHeader(name: string, minWidth: number): number {
  const longest = Math.max(...name.split(/\s/).map(({ length }) => length));
  const characters = shouldWrapColumnHeader(name) ? (name.length + longest) / 2 : name.length;
  return Math.max(minWidth, Math.ceil(characters * 1.2) + 2);
}

/** Returns `minWidth`, or more if a figure needs it: a spreadsheet shows "###" for a number that doesn't fit. */
export function getColumnWidthForNumbers(minWidth: number, figures: readonly unknown[], numberFormat: string): number {
  let least = 0;
  let most = 0;
  for (const value of figures) {
    if (typeof value !== 'number' || !Number.isFinite(value)) continue;
    least = Math.min(least, value);
    most = Math.max(most, value);
  }
  const decimals = /\.(0+)/.exec(numberFormat.replaceAll(/\[.*?\]/g, ''))?.[1]?.length ?? 0;
  const shown = new Intl.NumberFormat('en', {
    style: numberFormat.includes('%') ? 'percent' : 'decimal',
    useGrouping: numberFormat.includes(','),
    minimumFractionDigits: decimals,
    maximumFractionDigits: decimals,
  });
  return Math.max(minWidth, shown.format(least).length + 1, shown.format(most).length + 1);
}

/** Quantities below 1 have up to eight decimals, and those from 1000 have two. */
export const QUANTITY_FORMAT = '[>=1000]#,##0.00;[>=1]0.00####;0.00######';
export const QUANTITY_CHANGE_FORMAT = '+#,##0.00######;-#,##0.00######;0';
/** Prices below 0.01 have up to eight decimals, because a coin may cost a thousandth of a cent. */
export const PRICE_FORMAT = '[<0.01]0.00######;[<1]0.00####;#,##0.00';
export const DOLLAR_FORMAT = '#,##0.00';
export const RUBLE_FORMAT = '#,##0';
export const BITCOIN_FORMAT = '0.00000000';
export const EXCHANGE_RATE_FORMAT = '0.00';
export const DOLLAR_CHANGE_FORMAT = withRedNegatives(DOLLAR_FORMAT);
export const PERCENT_CHANGE_FORMAT = withRedNegatives('0.00%');
export const RUBLE_CHANGE_FORMAT = withRedNegatives(RUBLE_FORMAT);
