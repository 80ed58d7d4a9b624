/** Decides which liquidations an alert is about, and writes its notification. */
import { T } from '../../foundation/i18n';
import { isSameCoin } from '../exchanges/renamed-coins';
import { getLiquidationExchangeName, formatLiquidationTitle, formatLiquidationAmount } from './texts';
import type { Liquidation } from './types';
import { sum } from '../../foundation/lists';
import { formatPrice } from '../../foundation/text/numbers';

interface LiquidationAlertRule {
  enabled?: boolean;
  /** The coin that the alert is about; empty for any coin. */
  sym?: string | null;
  min?: number;
  side?: string;
  ex?: string;
}

const matchesChoice = (wanted: string | undefined, found: string): boolean =>
  !wanted || wanted === 'any' || wanted === found;

export function shouldReportLiquidation(
  rule: LiquidationAlertRule | null | undefined,
  event: Liquidation | null | undefined,
): boolean {
  if (!rule?.enabled || !event) return false;
  return (
    event.usd >= (Number(rule.min) || 0) &&
    (!rule.sym || isSameCoin(rule.sym, event.sym)) &&
    matchesChoice(rule.side, event.side) &&
    matchesChoice(rule.ex, event.ex)
  );
}

/**
 * Returns the title and the text of a notification. For several liquidations, they contain the number, the total and
 * the largest one.
 */
export function createLiquidationAlertText(
  rule: LiquidationAlertRule,
  events: readonly Liquidation[],
): { title: string; body: string } {
  const largest = events.reduce((most, event) => (event.usd > most.usd ? event : most));
  const e = getLiquidationExchangeName(largest.ex);
  if (events.length === 1)
    return { title: formatLiquidationTitle(largest), body: T('{e} · цена {p}', { e, p: formatPrice(largest.price) }) };
  const v = formatLiquidationAmount(sum(events, (event) => event.usd));
  const d = largest.side === 'long' ? T('лонг') : T('шорт');
  return {
    title: T('{s}: {n} ликвидаций на {v}', { s: rule.sym || T('Рынок'), n: events.length, v }),
    body: T('Крупнейшая: {s} {d} {v} · {e}', { s: largest.sym, d, v: formatLiquidationAmount(largest.usd), e }),
  };
}
