/** The cash that the user enters during setup is stored as one deposit of USDT. */
import { engine } from '../../diary/engine';
import type { Operation } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { getToday } from '../../foundation/time/days';

export const STARTING_CASH_ASSET = 'USDT';

/** Replaces the previous starting deposit with a new one. Returns the new deposit, or null if the amount is 0. */
export function replaceStartingDeposit(usdtAmount: number, previousDeposit: Operation | null): Operation | null {
  if (previousDeposit) engine.removeOp(previousDeposit.id);
  if (!(usdtAmount > 0)) return null;
  const category = engine.fundName();
  if (!engine.asset(STARTING_CASH_ASSET))
    engine.addAsset({
      id: STARTING_CASH_ASSET,
      ticker: STARTING_CASH_ASSET,
      name: 'Tether',
      kind: 'cash',
      cat: category,
      color: '#26A17B',
    });
  // The new deposit keeps the time of the previous one, because purchases made since then may have been paid from it.
  const moment = previousDeposit
    ? { d: previousDeposit.d, t: previousDeposit.t, time: previousDeposit.time }
    : { d: getToday(), time: engine.hhmm(Date.now()) };
  return engine.addOp({
    ...moment,
    type: 'deposit',
    asset: STARTING_CASH_ASSET,
    qty: usdtAmount,
    price: 1,
    cat: category,
    note: T('Начальный остаток'),
  });
}
