/** Checks whether the portfolio had enough units and money for an operation at its time. */
import { engine } from '../../diary/engine';
import { isOutgoingOperationType } from '../../diary/ledger/operations';
import { T } from '../../foundation/i18n';
import {
  isPositiveAmount,
  findAsset,
  type OperationDraft,
  type OperationContext,
  hasCategory,
  getUnitsBeforeOperation,
  getUnitsInLedger,
  isCoveredByImportedReport,
} from './operation-draft';
import { getPaymentBalance, getPaymentCategory, isBalanceTooSmall } from './payment';
import { formatNumber, formatQuantity } from '../../foundation/text/numbers';
import { formatMoney } from '../../foundation/text/money';

export interface Shortage {
  /** The ticker of the missing asset, or "$" if an amount in dollars is missing, for example for a reallocation. */
  tk: string;
  have: number;
  need: number;
  /** The category that lacks the units or the money; undefined while categories are switched off. */
  c?: string;
  /** Whether money is missing to pay for something, for example for a purchase. */
  money?: boolean;
  /** Whether the available amount (`have`) includes the cash fund's stablecoins. */
  withFund?: boolean;
  /** Whether there is enough later on the same day, so that one of the entered times may be wrong. */
  isEnoughLater?: boolean;
}

function getOutgoingUnits(draft: OperationDraft): number {
  return draft.type === 'sell' ? engine.tradeUnits(draft) : (draft.qty ?? 0);
}

function findUnitShortage(context: OperationContext, draft: OperationDraft): Shortage | null {
  const asset = findAsset(context, draft.asset);
  if (!asset || !isPositiveAmount(draft.qty)) return null;
  const need = getOutgoingUnits(draft);
  const have = getUnitsBeforeOperation(context, asset.id, draft.cat);
  return need > have + 1e-9 ? { tk: asset.ticker, have, need, c: context.catsOn ? draft.cat : undefined } : null;
}

function findMoneyShortage(context: OperationContext, draft: OperationDraft): Shortage | null {
  const balance = getPaymentBalance(context, draft);
  if (!balance || !isBalanceTooSmall(balance)) return null;
  return {
    tk: findAsset(context, draft.fund)?.ticker ?? '',
    have: balance.have,
    need: balance.need,
    c: context.catsOn ? getPaymentCategory(context, draft) : undefined,
    money: true,
    withFund: balance.fundContribution > 0,
  };
}

export function getCategoryValueBeforeOperation(context: OperationContext, category: string | undefined): number {
  const price = (id: string): number => (id === 'USDT' ? 1 : (context.price(id) ?? 0));
  return engine.catValue(category ? context.before.alloc[category] : null, price);
}

function findValueShortage(context: OperationContext, { value, fromCat, asset }: OperationDraft): Shortage | null {
  if (!isPositiveAmount(value) || !hasCategory(context, fromCat)) return null;
  // A stored reallocation of one asset can only move that asset's units.
  const have = asset
    ? getUnitsInLedger(context.before, asset, fromCat) * (context.price(asset) ?? 0)
    : getCategoryValueBeforeOperation(context, fromCat);
  return value > have + 0.005 ? { tk: '$', have, need: value, c: fromCat } : null;
}

function findShortageAtTime(context: OperationContext, draft: OperationDraft): Shortage | null {
  if (isCoveredByImportedReport(context, draft)) return null;
  if (isOutgoingOperationType(draft.type)) return findUnitShortage(context, draft);
  if (draft.type === 'buy') return findMoneyShortage(context, draft);
  return draft.type === 'realloc' ? findValueShortage(context, draft) : null;
}

export function findShortageOfUnitsOrMoney(context: OperationContext, draft: OperationDraft): Shortage | null {
  const shortage = findShortageAtTime(context, draft);
  const isEnoughLater = shortage && !findShortageAtTime({ ...context, before: context.atDayEnd() }, draft);
  return isEnoughLater ? { ...shortage, isEnoughLater } : shortage;
}

/** Formats two amounts with more decimals if they would look the same otherwise. */
function formatDistinctAmounts(a: number, b: number, tk: string): [string, string] {
  const formatAmount = (value: number): string => (tk === '$' ? formatMoney(value) : `${formatQuantity(value)} ${tk}`);
  if (formatAmount(a) !== formatAmount(b)) return [formatAmount(a), formatAmount(b)];
  const formatExactly = (value: number): string => `${formatNumber(value, 8, { trim: true })} ${tk}`;
  return [formatExactly(a), formatExactly(b)];
}

function describeMissingAmount({ tk, have, need, c, money, withFund }: Shortage, fundCategory: string): string {
  const [n, h] = formatDistinctAmounts(need, Math.max(0, have), tk);
  if (!money && c) return T('Недостаточно активов: нужно {n}, а есть {h} в «{c}».', { n, h, c: T(c) });
  if (!money) return T('Недостаточно активов: нужно {n}, а есть {h} в портфеле.', { n, h });
  const place = c && T('в «{c}»', { c: T(c) });
  const places = withFund ? T('в «{c}» и «{f}»', { c: T(c ?? ''), f: T(fundCategory) }) : place;
  return `${T('Недостаточно средств для оплаты: нужно {n}, а есть {h}', { n, h })}${places ? ` (${places})` : ''}.`;
}

export function describeShortage(shortage: Shortage, fundCategory: string): string {
  const text = describeMissingAmount(shortage, fundCategory);
  return shortage.isEnoughLater ? `${text} ${T('Позже в этот день их хватает — проверьте время.')}` : text;
}
