/** Markets that are polled only while a part of the app needs their prices, such as an open chart or a trading bot. */
import { state } from '../state';

const subscriberCounts = new Map<string, number>();

/**
 * Polls a market (by its key) or a TradingView ticker until the returned function is called. Polling stops when the
 * last subscriber has called it.
 */
export function startPollingMarket(marketKeyOrTicker: string, kind: 'ex' | 'tv' = 'ex'): () => void {
  subscriberCounts.set(marketKeyOrTicker, (subscriberCounts.get(marketKeyOrTicker) ?? 0) + 1);
  state.watch[marketKeyOrTicker] = kind;
  let isSubscribed = true;
  return () => {
    if (!isSubscribed) return;
    isSubscribed = false;
    const remainingSubscribers = (subscriberCounts.get(marketKeyOrTicker) ?? 1) - 1;
    subscriberCounts.set(marketKeyOrTicker, remainingSubscribers);
    if (remainingSubscribers > 0) return;
    subscriberCounts.delete(marketKeyOrTicker);
    delete state.watch[marketKeyOrTicker];
  };
}
