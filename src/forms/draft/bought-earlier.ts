import { isPositiveAmount, type OperationDraft, type OperationContext, isToday } from './operation-draft';

/**
 * If the price of a new purchase differs from the market price by more than this fraction, the asset was probably
 * bought before today. Within a day, prices rarely change that much.
 */
const MAX_PRICE_DEVIATION = 0.1;

/**
 * Whether a new purchase that is dated today has a price far from the market price. The asset was then probably bought
 * earlier, and its whole gain would wrongly count as today's.
 */
export function isProbablyEarlierPurchase(
  context: OperationContext,
  { type, asset, qty, price, d }: OperationDraft,
): boolean {
  const marketPrice = type === 'buy' && !context.edited && isToday(context, d) ? context.price(asset ?? '') : null;
  return (
    isPositiveAmount(marketPrice) &&
    isPositiveAmount(price) &&
    isPositiveAmount(qty) &&
    Math.abs(price / marketPrice - 1) > MAX_PRICE_DEVIATION
  );
}
