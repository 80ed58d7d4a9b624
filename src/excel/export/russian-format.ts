/** The workbook speaks Russian in every language of the app: by its words the import finds its way. */
import type { Day } from '../../diary/types';
import { getCalendarNames } from '../../foundation/text/month-names';

/** "20 декабря 2026". */
export function formatRussianDate(day: Day): string {
  const [year = '', month = '', date = ''] = day.split('-');
  return `${Number(date)} ${getCalendarNames('MONTHS', 'ru')[Number(month) - 1]} ${year}`;
}

/** `decimals`: exactly so many; without them as many as the number has. */
export function formatRussianNumber(value: number, decimals?: number): string {
  if (!Number.isFinite(value)) return '—';
  return value.toLocaleString('ru', { minimumFractionDigits: decimals, maximumFractionDigits: decimals ?? 8 });
}
