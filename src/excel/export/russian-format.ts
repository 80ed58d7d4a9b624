/**
 * Dates and numbers in Russian. Workbooks are Russian in every language of the app, because the import finds its data
 * by Russian labels.
 */
import type { Day } from '../../diary/types';
import { getCalendarNames } from '../../foundation/text/month-names';

/** Formats a day as "20 декабря 2026". */
export function formatLongRussianDate(day: Day): string {
  const [year = '', month = '', date = ''] = day.split('-');
  return `${Number(date)} ${getCalendarNames('MONTHS', 'ru')[Number(month) - 1]} ${year}`;
}

/**
 * Shows exactly `decimals` digits after the decimal point. Without `decimals`, shows as many as the number has, up to
 * 8.
 */
export function formatRussianNumber(value: number, decimals?: number): string {
  if (!Number.isFinite(value)) return '—';
  return value.toLocaleString('ru', { minimumFractionDigits: decimals, maximumFractionDigits: decimals ?? 8 });
}
