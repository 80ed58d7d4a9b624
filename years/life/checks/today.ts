/** Checks the overview: the total, and "Изменение за день", which is the income since yesterday's close. */
import type { Device } from '../../device/device';
import type { UnknownFigures } from '../unknown';
import { amountsIn, type ReportedDay, unitsIn } from '../reported-days';
import { dayAfter } from '../../truth/days';
import type { Findings } from './findings';

export function today(
  found: Findings,
  told: readonly ReportedDay[],
  app: Device['app'],
  cur: string,
  unknown: UnknownFigures,
): void {
  const now = told.at(-1);
  const shown = app.overview(cur);
  if (!now || !shown) return;
  const { worth, income } = amountsIn(cur, now);
  const { same } = now;
  const scale = now.scale * unitsIn(cur, now.day);
  found.day = now.day.day;
  found.figure(`total in ${cur}`, shown.worth, worth, 2 * same, scale);
  if (!now.before) return;
  const isOpen = now.before.day !== dayAfter(now.day.day, -1);
  // If no source has yesterday's prices, the app stops waiting after a while and shows the change since the last
  // closed day.
  if (isOpen && shown.day !== null && unknown.answered)
    found.add('change of the day', shown.day, 'unknown while yesterday is open');
  if (shown.day === null) {
    if (unknown.answered) found.add('change of the day', 'unknown', income);
    return;
  }
  found.figure(`change of the day in ${cur}`, shown.day, income, 2 * same, scale);
  // Yesterday's close may still be provisional, but a change that is already shown must be the one since midnight.
  const { before } = now;
  const late = (before.worth - before.trueWorth) * unitsIn(cur, before);
  if (unknown.answered && !isOpen && before.trueWorth)
    found.figure(`change since midnight in ${cur}`, shown.day, income + late, 2 * same, scale);
}
