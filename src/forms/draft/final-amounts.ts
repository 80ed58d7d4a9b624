/**
 * Completes an operation's amounts before it is saved: calculates those that the user hasn't typed, and corrects
 * rounded ones.
 */
import { engine } from '../../diary/engine';
import { changeUnits } from '../../diary/ledger/allocation';
import { isOutgoingOperationType } from '../../diary/ledger/operations';
import {
  isPositiveAmount,
  type TypedAmount,
  type OperationDraft,
  type OperationContext,
  getUnitsBeforeOperation,
  hasOnlyMinorEdits,
} from './operation-draft';
import {
  getFiatDepositCurrency,
  calculateMissingDepositExchangeRate,
  roundExchangeRate,
  calculateUnitsReceivedForFiat,
} from './fiat-deposit';
import { getPaymentAssetDollarPrice, getPaymentBalance, isBalanceTooSmall } from './payment';
import { getQuantityDecimals } from '../../foundation/text/numbers';

/**
 * Returns `balance` if `qty` is nearly the same: the displayed balance, which may be rounded up, or a number that
 * differs only by a rounding error. Otherwise returns `qty`. This way users can sell or move exactly what they hold.
 */
export function snapQuantityToBalance(qty: number, balance: number): number {
  if (!(balance > 0)) return qty;
  const isRoundedBalance = qty > balance && qty === Number(balance.toFixed(getQuantityDecimals(balance)));
  return isRoundedBalance || Math.abs(changeUnits(qty, -balance)) < 1e-8 ? balance : qty;
}

/**
 * Returns the price at which a purchase costs exactly the money that pays for it, if the purchase costs more only because
 * the typed price or sum is rounded. Otherwise returns the typed price. This way users can spend exactly what they have.
 */
function snapPriceToBalance(context: OperationContext, draft: OperationDraft): TypedAmount {
  const { price, qty } = draft;
  const balance = getPaymentBalance(context, draft);
  const isRoundedUp = balance && !isBalanceTooSmall(balance) && isBalanceTooSmall({ ...balance, rounding: 0 });
  if (!isRoundedUp || !isPositiveAmount(price) || !isPositiveAmount(qty)) return price;
  const missingDollars = (balance.need - balance.have) * (getPaymentAssetDollarPrice(context, draft) ?? 1);
  return price - missingDollars / qty;
}

/**
 * Returns how many units of the received asset a conversion gives at market prices. Null if the quantity or one of the
 * prices is missing.
 */
export function calculateConvertedUnits(
  { offer }: Pick<OperationContext, 'offer'>,
  { asset, toAsset, qty }: Pick<OperationDraft, 'asset' | 'toAsset' | 'qty'>,
): number | null {
  const givenPrice = offer(asset ?? '');
  const receivedPrice = offer(toAsset ?? '');
  return isPositiveAmount(qty) && givenPrice && receivedPrice ? (qty * givenPrice) / receivedPrice : null;
}

function getTypedOrComputed(typed: TypedAmount, compute: () => number | null): TypedAmount {
  return isPositiveAmount(typed) || Number.isNaN(typed) ? typed : compute();
}

/**
 * Calculates the amounts that the user has left empty. If the operation takes units away and the typed quantity is the
 * rounded balance, it becomes the exact balance, so that nothing is left over. The price of a purchase for all money is
 * made exact in the same way.
 */
export function finalizeDraftAmounts(context: OperationContext, draft: OperationDraft): OperationDraft {
  const { type, qty } = draft;
  if (getFiatDepositCurrency(draft)) {
    const rate = calculateMissingDepositExchangeRate(draft);
    return {
      ...draft,
      qty: getTypedOrComputed(qty, () => calculateUnitsReceivedForFiat(draft)),
      rubRate: getTypedOrComputed(draft.rubRate, () => rate && roundExchangeRate(rate)),
    };
  }
  const finalDraft = { ...draft };
  if (isOutgoingOperationType(type) && isPositiveAmount(qty) && !hasOnlyMinorEdits(context, draft)) {
    const fee = type === 'sell' ? engine.feeSplit(draft).a : 0;
    finalDraft.qty = snapQuantityToBalance(qty, getUnitsBeforeOperation(context, draft.asset, draft.cat) - fee);
  }
  if (type === 'buy' && !hasOnlyMinorEdits(context, draft)) finalDraft.price = snapPriceToBalance(context, draft);
  if (type === 'transfer') {
    // A stored conversion without a received quantity gave as many units as it took.
    const oneForOne = hasOnlyMinorEdits(context, draft) && context.edited?.stored.toQty == null;
    finalDraft.toQty = getTypedOrComputed(draft.toQty, () =>
      oneForOne ? (qty ?? null) : calculateConvertedUnits(context, finalDraft),
    );
  }
  return finalDraft;
}
