/** The cash that the user enters during setup is stored as one deposit of USDT. */
import { engine } from '../../diary/engine';
import type { Operation } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { dayNow } from '../../foundation/time/days';

export const STARTING_CASH_ASSET = 'USDT';

/**
 * Replaces the previous starting deposit with one of this amount. Returns the new deposit, or null if there is none.
 */
export function replaceStartingDeposit(amount: number, before: Operation | null): Operation | null {
  if (before) engine.removeOp(before.id);
  if (!(amount > 0)) return null;
  const cat = engine.fundName();
  if (!engine.asset(STARTING_CASH_ASSET))
    engine.addAsset({
      id: STARTING_CASH_ASSET,
      ticker: STARTING_CASH_ASSET,
      name: 'Tether',
      kind: 'cash',
      cat,
      color: '#26A17B',
    });
  // The new deposit keeps the time of the previous one, because purchases made since then may have been paid from it.
  const when = before
    ? { d: before.d, t: before.t, time: before.time }
    : { d: dayNow(), time: engine.hhmm(Date.now()) };
  return engine.addOp({
    ...when,
    type: 'deposit',
    asset: STARTING_CASH_ASSET,
    qty: amount,
    price: 1,
    cat,
    note: T('Начальный остаток'),
  });
}
