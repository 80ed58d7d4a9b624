import type { Account } from '../account/account';
import type { Fill } from '../account/types';

/**
 * Takes an account from one price to the next without a jump: it is ticked at every order and at the liquidation price
 * as the way meets them, also at those that a fill on the way has just made.
 */
export function travel(account: Account, key: string, from: number, to: number, t: number): Fill[] {
  const fills: Fill[] = [];
  const direction = Math.sign(to - from);
  let at = from;
  do {
    let next = to;
    for (const level of [...account.openOrders(key).map(({ price }) => price), account.liqPrice(key)])
      if (level && direction * (level - at) > 0 && direction * (next - level) > 0) next = level;
    // An order that a gap has filled may bring a stop loss that this very price is beyond.
    const made = account.tick(key, next, next, next, t);
    if (made.length > 0) fills.push(...made, ...account.tick(key, next, next, next, t));
    at = next;
  } while (at !== to);
  return fills;
}
