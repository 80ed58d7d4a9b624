/** Markets that are polled only while something on the screen shows them. */
import { state } from '../state';

const subscriberCounts = new Map<string, number>();

/**
 * Polls a market (by its key) or a TradingView ticker until the returned function is called. Polling stops when the
 * last subscriber has called it.
 */
export function subscribeToMarket(key: string, kind: 'ex' | 'tv' = 'ex'): () => void {
  subscriberCounts.set(key, (subscriberCounts.get(key) ?? 0) + 1);
  state.watch[key] = kind;
  let watching = true;
  return () => {
    if (!watching) return;
    watching = false;
    const left = (subscriberCounts.get(key) ?? 1) - 1;
    subscriberCounts.set(key, left);
    if (left > 0) return;
    subscriberCounts.delete(key);
    delete state.watch[key];
  };
}
