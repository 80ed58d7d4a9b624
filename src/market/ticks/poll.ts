import { REST } from './rest';
import type { LiveTrade } from './trades';

const EVERY_MS = 1200;

/** Requests the last trades at regular intervals. When a source fails, the next one is used. */
export function poll(
  coin: string,
  exchange: string,
  hear: (batch: LiveTrade[], exchange: string) => void,
): { stop(): void } {
  let place = Math.max(
    0,
    REST.findIndex(({ id }) => id === exchange),
  );
  let asking = false;
  let stopped = false;
  const ask = async () => {
    const source = REST[place % REST.length];
    if (asking || !source) return;
    asking = true;
    try {
      const trades = await source.trades(coin);
      if (!stopped) hear(trades, source.id);
    } catch {
      place += 1;
    }
    asking = false;
  };
  const timer = setInterval(() => void ask(), EVERY_MS);
  void ask();
  return {
    stop() {
      stopped = true;
      clearInterval(timer);
    },
  };
}
