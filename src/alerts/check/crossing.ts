/** Detects that a price has crossed a line of a drawing since the last check. */
import type { NotificationText, StoredAlertRule } from '../../diary/document/alert-records';
import { T } from '../../foundation/i18n';
import { formatPrice } from '../../foundation/text/numbers';
import { parseInstrumentKey } from '../rules/rule-subject';
import { getDrawingName } from '../rules/rule-texts';
import type { DrawingLines, LineSides } from './types';

function createCrossingText(rule: StoredAlertRule, price: number, line: number): NotificationText {
  const chart = rule.title || parseInstrumentKey(rule.key)?.sym;
  const direction = price > line ? `▲ ${T('снизу вверх')}` : `▼ ${T('сверху вниз')}`;
  return {
    title: T('{t}: цена {p} пересекла «{n}»', { t: chart, p: formatPrice(price), n: getDrawingName(rule) }),
    body: `${direction} · ${T('линия {v}', { v: formatPrice(line) })}`,
  };
}

/**
 * Reports whether the price has crossed one of a drawing's lines since the last check. The first check of a new or
 * moved drawing only records on which side of each line the price is. A price exactly on a line counts as still being
 * on the previous side.
 */
export function detectDrawingLineCrossing(
  rule: StoredAlertRule,
  { shape, prices, price }: DrawingLines,
  previousSides: LineSides | undefined,
): { sides: LineSides; notice: NotificationText | null } {
  const previous = previousSides?.shape === shape && previousSides.s.length === prices.length ? previousSides.s : [];
  const s = prices.map((line, i) => Math.sign(price - line) || (previous[i] ?? 0));
  const crossedLine = prices.find((_, i) => previous[i] && previous[i] !== s[i]);
  return {
    sides: { shape, s },
    notice: crossedLine === undefined ? null : createCrossingText(rule, price, crossedLine),
  };
}
