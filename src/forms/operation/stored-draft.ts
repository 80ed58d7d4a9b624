import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import { bringsIn, takesOut } from '../../diary/ledger/operations';
import type { Op } from '../../diary/types';
import { DUST } from '../../diary/ledger/allocation';
import { type AmountKey, AMOUNTS, type Draft, isReported, isTrade } from '../draft/draft';
import { priceOn } from '../draft/market-price';
import { fiatOf, unitsOf } from '../draft/national-money';
import { paidInCoins } from '../draft/payment';
import type { OpPreset } from '../types';
import { deepCopy, round } from '../../foundation/helpers';

/** The category from which a stored operation took most of an asset, or into which it brought most. */
function happenedIn(op: Op, id: string | undefined, taken: boolean): string | undefined {
  const sign = taken ? -1 : 1;
  const changes = engine.opEffects(op).list.filter((change) => change.id === id && change.dq * sign > DUST);
  return changes.toSorted((a, b) => (b.dq - a.dq) * sign)[0]?.cat;
}

/** The amounts as the fields show them. */
function amountsOf(op: Op): Partial<Draft> {
  const amounts: Partial<Record<AmountKey, number>> = {};
  // Old reports wrote some of them as texts.
  for (const key of AMOUNTS) if (key !== 'sum' && op[key] != null) amounts[key] = Number(op[key]);
  if (op.times) amounts.value = engine.unitsSet(op);
  const { qty = 0 } = amounts;
  const units = fiatOf(op) && unitsOf({ ...op, ...amounts });
  // What the sum and the rate give stands there as made from them.
  if (units && Math.abs(units - qty) < 1e-9) return { ...amounts, qty: null };
  const moved = op.type === 'realloc' && op.asset && amounts.value === undefined ? priceOn(op.d, op.asset) : null;
  return moved ? { ...amounts, value: round(qty * moved, 2) } : amounts;
}

/** What the form shows of a stored operation when it opens. */
export function storedDraft(op: Op, preset: OpPreset = {}): Draft {
  const draft: Draft = { ...deepCopy(op), ...amountsOf(op), ...preset, time: engine.opTime(op) ?? '' };
  const doc = engine.get();
  if (!doc || !app.categoriesOn()) return draft;
  const inCoins = isTrade(op) && paidInCoins(draft);
  const taken = takesOut(op.type);
  if ((taken || bringsIn(op.type)) && !draft.cat && engine.asset(op.asset) && !isReported({ doc }, op)) {
    draft.cat = happenedIn(op, op.asset, taken);
    if (inCoins) draft.payCat ??= happenedIn(op, op.fund, op.type === 'buy');
  }
  if (inCoins) draft.payCat ??= draft.cat;
  return draft;
}
