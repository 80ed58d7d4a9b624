import {
  isPositiveAmount,
  type OperationDraft,
  type OperationContext,
  isToday,
  type TypedAmount,
} from './operation-draft';

/**
 * If a typed price differs from the market price of the operation's day by more than this fraction, the asset was
 * probably bought on an earlier day. Within a day, prices rarely change that much.
 */
const MAX_PRICE_DEVIATION = 0.1;

/** Whether a typed price is too far from the market price of the operation's day to be a price of that day. */
export function isPriceOfEarlierDay(price: TypedAmount, marketPrice: TypedAmount): boolean {
  return (
    isPositiveAmount(marketPrice) && isPositiveAmount(price) && Math.abs(price / marketPrice - 1) > MAX_PRICE_DEVIATION
  );
}

/**
 * Whether a new purchase that is dated today has a price far from the market price. The asset was then probably bought
 * earlier, and its whole gain would wrongly count as today's.
 */
export function isProbablyEarlierPurchase(
  context: OperationContext,
  { type, asset, qty, price, d }: OperationDraft,
): boolean {
  const marketPrice = type === 'buy' && !context.edited && isToday(context, d) ? context.price(asset ?? '') : null;
  return isPositiveAmount(qty) && isPriceOfEarlierDay(price, marketPrice);
}
