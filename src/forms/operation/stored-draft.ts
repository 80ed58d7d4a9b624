/** Converts a stored operation to the values that its form shows when the user edits the operation. */
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import { isIncomingOperationType, isOutgoingOperationType } from '../../diary/ledger/operations';
import type { Operation } from '../../diary/types';
import { UNIT_EPSILON } from '../../diary/ledger/allocation';
import {
  type AmountField,
  AMOUNT_FIELDS,
  type OperationDraft,
  isCoveredByImportedReport,
  isTrade,
} from '../draft/operation-draft';
import { getPriceOnDayOrLatest, getStoredOrSuggestedPrice } from '../draft/market-price';
import { calculateConvertedUnits } from '../draft/final-amounts';
import {
  calculateMissingDepositExchangeRate,
  calculateUnitsReceivedForFiat,
  getFiatDepositCurrency,
  roundExchangeRate,
} from '../draft/fiat-deposit';
import { isPaidWithPortfolioAsset } from '../draft/payment';
import type { OperationPreset } from '../types';
import { deepCopy, round } from '../../foundation/helpers';

/** Returns the category from which the operation took most units of an asset, or to which it added most. */
function findMainCategory(op: Operation, assetId: string | undefined, isOutgoing: boolean): string | undefined {
  const sign = isOutgoing ? -1 : 1;
  const changes = engine
    .opEffects(op)
    .list.filter((change) => change.id === assetId && change.dq * sign > UNIT_EPSILON);
  return changes.toSorted((a, b) => (b.dq - a.dq) * sign)[0]?.cat;
}

/** Whether a conversion brought as many units as the form calculates from the prices at its time. */
function hasCalculatedResult(op: Operation): boolean {
  const offer = (id: string): number | null => getStoredOrSuggestedPrice(op.d, id, op);
  const units = op.type === 'transfer' ? calculateConvertedUnits({ offer }, op) : null;
  return units !== null && Math.abs(Number(op.toQty) / units - 1) < 1e-9;
}

/**
 * Returns the amounts for the fields of the operation's form. An amount is null if it follows from others: the quantity
 * from the amount paid and the exchange rate, or this rate from the other two, and the result of a conversion from the
 * prices.
 */
function getDisplayedAmounts(op: Operation): Partial<OperationDraft> {
  const amounts: Partial<Record<AmountField, number>> = {};
  // Some old operations store their amounts as text.
  for (const key of AMOUNT_FIELDS) if (key !== 'sum' && op[key] != null) amounts[key] = Number(op[key]);
  if (op.times) amounts.value = engine.unitsSet(op);
  // The user sees what the units had cost, and not their value on the day of the operation.
  if (op.cost) amounts.price = op.cost;
  const { qty = 0, rubRate } = amounts;
  const isFiatDeposit = getFiatDepositCurrency(op) !== null;
  const units = isFiatDeposit && calculateUnitsReceivedForFiat({ ...op, ...amounts });
  const rate = isFiatDeposit && calculateMissingDepositExchangeRate({ ...op, ...amounts, rubRate: null });
  // The field of an amount that follows from others stays empty and shows the calculated value.
  if (units && Math.abs(units - qty) < 1e-9) return { ...amounts, qty: null };
  // Earlier versions rounded all rates to six decimals.
  if (rate && rubRate && [roundExchangeRate(rate), round(rate, 6)].includes(rubRate))
    return { ...amounts, rubRate: null };
  if (hasCalculatedResult(op)) return { ...amounts, toQty: null };
  const movedAssetPrice =
    op.type === 'realloc' && op.asset && amounts.value === undefined ? getPriceOnDayOrLatest(op.d, op.asset) : null;
  return movedAssetPrice ? { ...amounts, value: round(qty * movedAssetPrice, 2) } : amounts;
}

/** Returns what the form shows when a stored operation is opened. */
export function createDraftFromOperation(op: Operation, preset: OperationPreset = {}): OperationDraft {
  const draft: OperationDraft = {
    ...deepCopy(op),
    ...getDisplayedAmounts(op),
    ...preset,
    time: engine.opTime(op) ?? '',
  };
  const doc = engine.get();
  if (!doc || !app.categoriesOn()) return draft;
  const isPaidWithCoin = isTrade(op) && isPaidWithPortfolioAsset(draft);
  const isOutgoing = isOutgoingOperationType(op.type);
  if (
    (isOutgoing || isIncomingOperationType(op.type)) &&
    !draft.cat &&
    engine.asset(op.asset) &&
    !isCoveredByImportedReport({ doc }, op)
  ) {
    draft.cat = findMainCategory(op, op.asset, isOutgoing);
    if (isPaidWithCoin) draft.payCat ??= findMainCategory(op, op.fund, op.type === 'buy');
  }
  if (isPaidWithCoin) draft.payCat ??= draft.cat;
  return draft;
}
