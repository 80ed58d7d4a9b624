/** The numbers that an operation will have, made from those that were typed. */
import { engine } from '../../diary/engine';
import { takesOut } from '../../diary/ledger/operations';
import { above, type Amount, type Draft, type OperationContext, held, isUnchanged } from './draft';
import { fiatOf, rateOf, roundRate, unitsOf } from './national-money';
import { qtyDec } from '../../foundation/text/numbers';

/** "All" is exactly the balance, also when it was typed as it is shown, rounded up. */
export function snapQty(qty: number, balance: number): number {
  if (!(balance > 0)) return qty;
  const asShown = qty > balance && qty === Number(balance.toFixed(qtyDec(balance)));
  return asShown || Math.abs(qty - balance) < 1e-8 ? balance : qty;
}

/** What a conversion gives at the prices of its moment; null without a quantity or a price. */
export function converted({ offer }: OperationContext, { asset, toAsset, qty }: Draft): number | null {
  const given = offer(asset ?? '');
  const received = offer(toAsset ?? '');
  return above(qty) && given && received ? (qty * given) / received : null;
}

function typedOr(typed: Amount, computed: () => number | null): Amount {
  return above(typed) || Number.isNaN(typed) ? typed : computed();
}

export function withFinalAmounts(ground: OperationContext, draft: Draft): Draft {
  const { type, qty } = draft;
  if (fiatOf(draft)) {
    const rate = rateOf(draft);
    return {
      ...draft,
      qty: typedOr(qty, () => unitsOf(draft)),
      rubRate: typedOr(draft.rubRate, () => rate && roundRate(rate)),
    };
  }
  const settled = { ...draft };
  if (takesOut(type) && above(qty) && !isUnchanged(ground, draft)) {
    const fee = type === 'sell' ? engine.feeSplit(draft).a : 0;
    settled.qty = snapQty(qty, held(ground, draft.asset, draft.cat) - fee);
  }
  if (type === 'transfer') {
    // A stored conversion that names no amount gave as many units as it took.
    const oneForOne = isUnchanged(ground, draft) && ground.edited?.stored.toQty == null;
    settled.toQty = typedOr(draft.toQty, () => (oneForOne ? (qty ?? null) : converted(ground, settled)));
  }
  return settled;
}
