import type { Day } from '../../diary/types';
import { getCalendarNames } from '../../foundation/text/month-names';
import { firstOfMonth, lastOfMonth, getToday } from '../../foundation/time/days';

// Not translated: workbooks have this name in every language.
const WORKBOOK_NAME = 'Инвестиции';

/** Formats a day as "31.12.26". */
const formatDottedDay = (day: Day): string => day.slice(2).split('-').toReversed().join('.');

/**
 * The name of the exported workbook. A whole month, or the current one up to today, is named like the user's monthly
 * reports.
 */
export function getWorkbookFileName(from?: Day | null, to?: Day | null): string {
  if (!from || !to) return `${WORKBOOK_NAME}.xlsx`;
  const wholeMonth = from === firstOfMonth(to) && (to === lastOfMonth(to) || to === getToday());
  if (!wholeMonth) return `${WORKBOOK_NAME} (${formatDottedDay(from)} — ${formatDottedDay(to)}).xlsx`;
  const month = Number(from.slice(5, 7));
  return `${month}.${WORKBOOK_NAME} (${getCalendarNames('MONTHS_NOM', 'ru')[month - 1]?.toLowerCase()} ${from.slice(0, 4)}).xlsx`;
}
