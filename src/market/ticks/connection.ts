import { isOlderThan } from '../../foundation/time/age';
import { isSubscriptionRejected, type TradeSocket } from './sockets';
import type { LiveTrade } from './trades';

export const WATCHDOG = 35_000;
const FIRST_MESSAGE_MS = 6000;
const PING_MS = 15_000;
const LOOK_MS = 5000;

export interface Connection {
  close(): void;
}

interface Hearer {
  /** `first`: the exchange has just begun to deliver. */
  trades(batch: LiveTrade[], first: boolean): void;
  /** Comes once. `served`: the exchange had answered, so it is worth another try. */
  end(served: boolean): void;
}

/** One connection to one exchange. It ends by itself when the exchange refuses or falls silent. */
export function connect(source: TradeSocket, coin: string, hearer: Hearer): Connection {
  const socket = new WebSocket(source.address(coin));
  const timers: ReturnType<typeof setTimeout>[] = [];
  let heardAt = 0;
  let delivering = false;
  let ended = false;

  const end = (served: boolean) => {
    if (ended) return;
    ended = true;
    timers.forEach(clearTimeout);
    socket.close();
    hearer.end(served);
  };
  const hear = (text: string) => {
    let message: unknown;
    try {
      message = JSON.parse(text);
    } catch {
      return;
    }
    const trades = source.trades(message);
    if (trades) {
      const first = !delivering;
      delivering = true;
      hearer.trades(trades, first);
    } else if (!delivering && isSubscriptionRejected(message)) {
      end(false);
    }
  };

  timers.push(
    setTimeout(() => {
      if (!heardAt) end(false);
    }, FIRST_MESSAGE_MS),
  );
  socket.addEventListener('open', () => {
    if (ended) return;
    socket.send(source.subscription(coin));
    timers.push(
      setInterval(() => socket.send(source.ping), PING_MS),
      setInterval(() => {
        if (heardAt && isOlderThan(heardAt, WATCHDOG + 1)) end(true);
      }, LOOK_MS),
    );
  });
  // Any message shows that the exchange is there, also an acknowledgement or a pong.
  socket.addEventListener('message', ({ data }) => {
    if (ended) return;
    heardAt = Date.now();
    hear(String(data));
  });
  socket.addEventListener('close', () => end(heardAt > 0));
  socket.addEventListener('error', () => end(heardAt > 0));
  return {
    close() {
      ended = true;
      timers.forEach(clearTimeout);
      socket.close();
    },
  };
}
