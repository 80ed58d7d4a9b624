/** The periods that users can choose, such as a week or a year, and the days that they cover. */
import type { Day } from '../../diary/types';
import { i18n } from '../../foundation/i18n';
import { firstOfMonth, addDays, getToday } from '../../foundation/time/days';

/** A range of days. `from` is null for the first day of the diary, and `to` is null for today. */
export interface DatePeriod {
  from: Day | null;
  to: Day | null;
}

const DAYS_BACK = new Map([
  ['1D', 0],
  ['1W', 7],
  ['1M', 30],
  ['3M', 91],
  ['6M', 182],
  ['1Y', 365],
]);

/**
 * The days of a period by its code, for example "1M". The code "CUSTOM" returns the days in `custom`. An unknown code
 * gives the whole history.
 */
export function getPeriodRange(code: string, custom?: DatePeriod): DatePeriod {
  const today = getToday();
  const back = DAYS_BACK.get(code);
  if (back !== undefined) return { from: addDays(today, -back), to: null };
  if (code === 'YTD') return { from: `${today.slice(0, 4)}-01-01`, to: null };
  if (code === 'MTD') return { from: firstOfMonth(today), to: null };
  return code === 'CUSTOM' && custom ? { from: custom.from, to: custom.to } : { from: null, to: null };
}

const CODES = ['1D', '1W', '1M', '3M', '6M', '1Y', 'ALL'] as const;
/**
 * Not translated: the labels of the periods by language. All languages other than Russian and Chinese use the English
 * ones.
 */
const LABELS = {
  en: ['1D', '1W', '1M', '3M', '6M', '1Y', 'ALL'],
  ru: ['1Д', '1Н', '1М', '3М', '6М', '1Г', 'ВСЁ'],
  zh: ['1日', '1周', '1月', '3月', '6月', '1年', '全部'],
} as const;

export function listPeriods(): [code: string, label: string][] {
  const labels = LABELS[i18n.base()];
  return CODES.map((code, i) => [code, labels[i] ?? code]);
}
