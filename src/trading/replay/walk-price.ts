import type { Account } from '../account/account';
import type { Fills } from '../account/types';

/**
 * Moves an account from one price to the next without skipping orders. The account processes the price of each order
 * and liquidation that lies between, including orders that were created by fills on the way.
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
    // If the price jumped, a fill can create a stop loss that this price has already passed.
    if (tick(next)) tick(next);
    at = next;
  } while (at !== to);
  return fills;
}
