import { isSimulatedMarket } from '../../foundation/network/hosts';
import { getBackoffDelay } from '../../foundation/time/waiting';
import { connectToTradeStream, type TradeConnection } from './trade-connection';
import { startTradePolling } from './poll';
import { listTradeSocketsByPreference, storePreferredSocketExchange, type TradeSocket } from './sockets';
import { RecentMarketTrades } from './recent-trades';
import type { LiveTrade } from './trades';

export type TradeListener = (trades: LiveTrade[]) => void;

const RECONNECT_MS = 1500;
const MAX_RECONNECT_MS = 30_000;
const SOCKET_RETRY_MS = 60_000;
/** The longest delay between two attempts to open a stream while polling fails too. */
const MAX_SOCKET_RETRY_MS = 30 * SOCKET_RETRY_MS;

/**
 * The live trades of one coin, which all its charts share. They come from the first exchange whose stream works, or
 * from polling when none does.
 */
export class CoinTradeStream {
  readonly tape = new RecentMarketTrades();
  readonly listeners = new Set<{ hear: TradeListener }>();
  closeTimer: ReturnType<typeof setTimeout> | undefined;
  private readonly sockets: readonly TradeSocket[] = listTradeSocketsByPreference();
  private connection: TradeConnection | null = null;
  /** The index of the current exchange in `sockets`. */
  private socketIndex = 0;
  private failures = 0;
  /**
   * How many times the streams of all exchanges have failed since the last successful poll or the last call of
   * `resumeConnection`. The pause before the next attempt to open a stream grows with this number, up to a limit.
   */
  private failedRounds = 0;
  private polling: { stop(): void } | null = null;
  private retryTimer: ReturnType<typeof setTimeout> | undefined;
  private closed = false;

  constructor(private readonly coin: string) {
    this.connect(0);
  }

  receiveTrades(batch: readonly LiveTrade[]): void {
    const fresh = this.tape.add(batch);
    if (fresh.length === 0) return;
    for (const hear of Array.from(this.listeners, (listener) => listener.hear)) {
      try {
        hear(fresh);
      } catch (error) {
        console.error('trade listener', error);
      }
    }
  }

  close(): void {
    this.closed = true;
    clearTimeout(this.retryTimer);
    this.stopPolling();
    this.connection?.close();
  }

  /**
   * Opens a stream at once if none is open, instead of waiting for the next attempt. To be called when the device is
   * online again.
   */
  resumeConnection(): void {
    if (this.connection) return;
    this.failures = 0;
    this.failedRounds = 0;
    this.stopPolling();
    this.connect(this.socketIndex);
  }

  private connect(place: number): void {
    clearTimeout(this.retryTimer);
    if (this.closed) return;
    const source = this.sockets[place];
    if (!source || isSimulatedMarket() || !('WebSocket' in globalThis)) {
      this.poll();
      return;
    }
    this.socketIndex = place;
    try {
      this.connection = connectToTradeStream(source, this.coin, {
        trades: (batch, first) => {
          if (first) this.handleFirstTrades(source.id);
          this.receiveTrades(batch);
        },
        end: (served) => {
          this.connection = null;
          if (served) this.reconnect();
          else this.connect(place + 1);
        },
      });
    } catch {
      this.connect(place + 1);
    }
  }

  private handleFirstTrades(exchange: string): void {
    this.failures = 0;
    this.stopPolling();
    storePreferredSocketExchange(exchange);
    this.useExchange(exchange);
  }

  /**
   * Deletes the stored trades if they come from another exchange, because the trades of two exchanges must not be
   * mixed.
   */
  private useExchange(exchange: string): void {
    if (this.tape.ex !== exchange) this.tape.resetTo(exchange);
  }

  /** Connects to the same exchange again after an increasing delay. */
  private reconnect(): void {
    const wait = getBackoffDelay(RECONNECT_MS, Math.min(5, this.failures), MAX_RECONNECT_MS);
    this.failures += 1;
    this.retryTimer = setTimeout(() => this.connect(this.socketIndex), wait);
  }

  private poll(): void {
    this.scheduleSockets(getBackoffDelay(SOCKET_RETRY_MS, this.failedRounds, MAX_SOCKET_RETRY_MS));
    this.failedRounds += 1;
    this.polling ??= startTradePolling(this.coin, this.tape.ex, (batch, exchange) => {
      if (batch.length > 0) this.useExchange(exchange);
      this.receiveTrades(batch);
      // Requests to the exchange succeed again, so a WebSocket connection may succeed too and is tried soon.
      if (this.failedRounds > 1 && !this.connection) this.scheduleSockets(SOCKET_RETRY_MS);
      this.failedRounds = 0;
    });
  }

  private scheduleSockets(ms: number): void {
    clearTimeout(this.retryTimer);
    this.retryTimer = setTimeout(() => this.connect(0), ms);
  }

  private stopPolling(): void {
    this.polling?.stop();
    this.polling = null;
  }
}
