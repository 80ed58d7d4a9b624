import type { PaperAccount } from '../account/account';
import type { FillsWithUnpaidOrders } from '../account/types';

/**
 * Passes a price change to an account in steps, so that no order is skipped. The price stops at each order price and
 * liquidation price on its way, also at those of orders that were created during this change.
 */
export function processPriceMove(
  account: PaperAccount,
  instrumentKey: string,
  fromPrice: number,
  toPrice: number,
  time: number,
): FillsWithUnpaidOrders {
  const fills: FillsWithUnpaidOrders = [];
  const tick = (price: number): boolean => {
    const made = account.tick(instrumentKey, price, price, price, time);
    fills.push(...made);
    if (made.unpaid) fills.unpaid = [...(fills.unpaid ?? []), ...made.unpaid];
    return made.length > 0;
  };
  const direction = Math.sign(toPrice - fromPrice);
  let current = fromPrice;
  do {
    let next = toPrice;
    for (const level of [
      ...account.openOrders(instrumentKey).map(({ price }) => price),
      account.liqPrice(instrumentKey),
    ])
      if (level && direction * (level - current) > 0 && direction * (next - level) > 0) next = level;
    // If the price jumped, a fill can create a stop loss that this price has already passed.
    if (tick(next)) tick(next);
    current = next;
  } while (current !== toPrice);
  return fills;
}
