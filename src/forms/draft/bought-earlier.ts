import { isPositiveAmount, type OperationDraft, type OperationContext, isToday } from './draft';

/** More than a day's trading is off as a rule. */
const FAR = 0.1;

/**
 * A purchase of today at a price that isn't today's: somebody writes down what has been held for long. Its whole gain
 * would count as today's.
 */
export function looksBoughtEarlier(ground: OperationContext, { type, asset, qty, price, d }: OperationDraft): boolean {
  const market = type === 'buy' && !ground.edited && isToday(ground, d) ? ground.price(asset ?? '') : null;
  return (
    isPositiveAmount(market) && isPositiveAmount(price) && isPositiveAmount(qty) && Math.abs(price / market - 1) > FAR
  );
}
