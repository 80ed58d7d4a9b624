import type { Account } from '../account/account';
import type { Fills } from '../account/types';

/**
 * Takes an account from one price to the next without a jump: it is ticked at every order and at the liquidation price
 * as the way meets them, also at those that a fill on the way has just made.
 */
export function tickAlongPriceMove(account: Account, key: string, from: number, to: number, t: number): Fills {
  const fills: Fills = [];
  const tick = (price: number): boolean => {
    const made = account.tick(key, price, price, price, t);
    fills.push(...made);
    if (made.unpaid) fills.unpaid = [...(fills.unpaid ?? []), ...made.unpaid];
    return made.length > 0;
  };
  const direction = Math.sign(to - from);
  let at = from;
  do {
    let next = to;
    for (const level of [...account.openOrders(key).map(({ price }) => price), account.liqPrice(key)])
      if (level && direction * (level - at) > 0 && direction * (next - level) > 0) next = level;
    // An order that a gap has filled may bring a stop loss that this very price is beyond.
    if (tick(next)) tick(next);
    at = next;
  } while (at !== to);
  return fills;
}
