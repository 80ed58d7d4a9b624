/** Checks the overview: the total, and "Изменение за день", which is the income since yesterday's close. */
import type { Device } from '../../device/device';
import type { UnknownFigures } from '../unknown-figures';
import { getValueAndIncome, type ReportedDay, getDayRate } from '../reported-days';
import { dayAfter } from '../../reference/days';
import type { Findings } from './findings';

export function checkToday(
  findings: Findings,
  reportedDays: readonly ReportedDay[],
  app: Device['app'],
  currency: string,
  unknown: UnknownFigures,
): void {
  const now = reportedDays.at(-1);
  const shown = app.getOverview(currency);
  if (!now || !shown) return;
  const { worth, income } = getValueAndIncome(currency, now);
  const { same } = now;
  const scale = now.scale * getDayRate(currency, now.day);
  findings.day = now.day.day;
  findings.check(`total in ${currency}`, shown.worth, worth, 2 * same, scale);
  if (!now.before) return;
  const isOpen = now.before.day !== dayAfter(now.day.day, -1);
  // While yesterday is still open, the app must not show a change of the day if every source has answered. If no source
  // has yesterday's prices, the app stops waiting after a while and shows the change since the last closed day.
  if (isOpen && shown.day !== null && unknown.hasEverySourceAnswered)
    findings.add('change of the day', shown.day, 'unknown while yesterday is open');
  if (shown.day === null) {
    if (unknown.hasEverySourceAnswered) findings.add('change of the day', 'unknown', income);
    return;
  }
  findings.check(`change of the day in ${currency}`, shown.day, income, 2 * same, scale);
  // Yesterday's close may still be provisional, but a change that is already shown must be the one since midnight.
  const { before } = now;
  const late = (before.worth - before.trueWorth) * getDayRate(currency, before);
  if (unknown.hasEverySourceAnswered && !isOpen && before.trueWorth)
    findings.check(`change since midnight in ${currency}`, shown.day, income + late, 2 * same, scale);
}
