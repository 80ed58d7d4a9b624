import { isOlderThan } from '../../foundation/time/age';
import { isSubscriptionRejected, type TradeSocket } from './sockets';
import type { LiveTrade } from './trades';

/** After this many milliseconds without a message, a connection is closed. */
export const SILENCE_TIMEOUT_MS = 35_000;
const FIRST_MESSAGE_TIMEOUT_MS = 6000;
const PING_MS = 15_000;
const CHECK_INTERVAL_MS = 5000;

export interface TradeConnection {
  close(): void;
}

interface ConnectionListener {
  /** Receives new trades. `first` is true for the first trades of the connection. */
  trades(batch: LiveTrade[], first: boolean): void;
  /**
   * Called once when the connection ends, except after a call of `close`. `served` is true if the exchange has sent
   * messages and hasn't rejected the subscription. Another attempt at the same exchange then makes sense.
   */
  end(served: boolean): void;
}

/**
 * Opens a WebSocket to one exchange. The connection is closed when the exchange rejects the subscription or stops
 * sending messages.
 */
export function connectToTradeStream(source: TradeSocket, coin: string, listener: ConnectionListener): TradeConnection {
  const socket = new WebSocket(source.address(coin));
  const timers: ReturnType<typeof setTimeout>[] = [];
  let lastMessageAt = 0;
  let hasTrades = false;
  let ended = false;

  const end = (served: boolean) => {
    if (ended) return;
    ended = true;
    timers.forEach(clearTimeout);
    socket.close();
    listener.end(served);
  };
  const handleMessage = (text: string) => {
    let message: unknown;
    try {
      message = JSON.parse(text);
    } catch {
      return;
    }
    const trades = source.trades(message);
    if (trades) {
      const first = !hasTrades;
      hasTrades = true;
      listener.trades(trades, first);
    } else if (!hasTrades && isSubscriptionRejected(message)) {
      end(false);
    }
  };

  timers.push(
    setTimeout(() => {
      if (!lastMessageAt) end(false);
    }, FIRST_MESSAGE_TIMEOUT_MS),
  );
  socket.addEventListener('open', () => {
    if (ended) return;
    socket.send(source.subscription(coin));
    timers.push(
      setInterval(() => socket.send(source.ping), PING_MS),
      setInterval(() => {
        if (lastMessageAt && isOlderThan(lastMessageAt, SILENCE_TIMEOUT_MS + 1)) end(true);
      }, CHECK_INTERVAL_MS),
    );
  });
  // Any message shows that the exchange is reachable, also a confirmation or a pong.
  socket.addEventListener('message', ({ data }) => {
    if (ended) return;
    lastMessageAt = Date.now();
    handleMessage(String(data));
  });
  socket.addEventListener('close', () => end(lastMessageAt > 0));
  socket.addEventListener('error', () => end(lastMessageAt > 0));
  return {
    close() {
      ended = true;
      timers.forEach(clearTimeout);
      socket.close();
    },
  };
}
