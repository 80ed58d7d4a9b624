import { RECENT_TRADE_SOURCES } from './rest';
import type { LiveTrade } from './trades';

const POLL_INTERVAL_MS = 1200;

/** Requests a coin's latest trades at regular intervals. When an exchange fails, the next one is used. */
export function startTradePolling(
  coin: string,
  preferredExchange: string,
  onTrades: (batch: LiveTrade[], preferredExchange: string) => void,
): { stop(): void } {
  let sourceIndex = Math.max(
    0,
    RECENT_TRADE_SOURCES.findIndex(({ id }) => id === preferredExchange),
  );
  let isRequesting = false;
  let stopped = false;
  const ask = async () => {
    const source = RECENT_TRADE_SOURCES[sourceIndex % RECENT_TRADE_SOURCES.length];
    if (isRequesting || !source) return;
    isRequesting = true;
    try {
      const trades = await source.trades(coin);
      if (!stopped) onTrades(trades, source.id);
    } catch {
      sourceIndex += 1;
    }
    isRequesting = false;
  };
  const timer = setInterval(() => void ask(), POLL_INTERVAL_MS);
  void ask();
  return {
    stop() {
      stopped = true;
      clearInterval(timer);
    },
  };
}
