import { isSimulatedMarket } from '../../foundation/network/hosts';
import { getBackoffDelay } from '../../foundation/time/waiting';
import { connect, type Connection } from './connection';
import { poll } from './poll';
import { order, storePreferredSocket, type TradeSocket } from './sockets';
import { RecentTrades } from './recent-trades';
import type { LiveTrade } from './trades';

export type TradeListener = (trades: LiveTrade[]) => void;

const RECONNECT_MS = 1500;
const LONGEST_RECONNECT_MS = 30_000;
const SOCKETS_AGAIN_MS = 60_000;
/** The longest delay between two attempts to open a stream while polling fails too. */
const LONGEST_SILENCE_MS = 30 * SOCKETS_AGAIN_MS;

/**
 * The live trades of one coin, which all its charts share. They come from the first exchange whose stream works, or
 * from polling when none does.
 */
export class TradeStream {
  readonly tape = new RecentTrades();
  readonly listeners = new Set<{ hear: TradeListener }>();
  closeTimer: ReturnType<typeof setTimeout> | undefined;
  private readonly sockets: readonly TradeSocket[] = order();
  private connection: Connection | null = null;
  /** The index of the current exchange in `sockets`. */
  private place = 0;
  private failures = 0;
  /** How many times in a row no stream could be opened and polling received nothing. */
  private silentRounds = 0;
  private polling: { stop(): void } | null = null;
  private again: ReturnType<typeof setTimeout> | undefined;
  private closed = false;

  constructor(private readonly coin: string) {
    this.connect(0);
  }

  take(batch: readonly LiveTrade[]): void {
    const fresh = this.tape.take(batch);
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
    clearTimeout(this.again);
    this.stopPolling();
    this.connection?.close();
  }

  /** Opens a stream again at once, because the device is online again. */
  resumeConnection(): void {
    if (this.connection) return;
    this.failures = 0;
    this.silentRounds = 0;
    this.stopPolling();
    this.connect(this.place);
  }

  private connect(place: number): void {
    clearTimeout(this.again);
    if (this.closed) return;
    const source = this.sockets[place];
    if (!source || isSimulatedMarket() || !('WebSocket' in globalThis)) {
      this.poll();
      return;
    }
    this.place = place;
    try {
      this.connection = connect(source, this.coin, {
        trades: (batch, first) => {
          if (first) this.streamsFrom(source.id);
          this.take(batch);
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

  private streamsFrom(exchange: string): void {
    this.failures = 0;
    this.stopPolling();
    storePreferredSocket(exchange);
    this.beginWith(exchange);
  }

  /** Removes the trades of another exchange, because those of two exchanges must not be mixed. */
  private beginWith(exchange: string): void {
    if (this.tape.ex !== exchange) this.tape.resetTo(exchange);
  }

  /** Connects to the same exchange again after an increasing delay. */
  private reconnect(): void {
    const wait = getBackoffDelay(RECONNECT_MS, Math.min(5, this.failures), LONGEST_RECONNECT_MS);
    this.failures += 1;
    this.again = setTimeout(() => this.connect(this.place), wait);
  }

  private poll(): void {
    this.trySockets(getBackoffDelay(SOCKETS_AGAIN_MS, this.silentRounds, LONGEST_SILENCE_MS));
    this.silentRounds += 1;
    this.polling ??= poll(this.coin, this.tape.ex, (batch, exchange) => {
      if (batch.length > 0) this.beginWith(exchange);
      this.take(batch);
      // Polling works again, so a stream may work too.
      if (this.silentRounds > 1 && !this.connection) this.trySockets(SOCKETS_AGAIN_MS);
      this.silentRounds = 0;
    });
  }

  private trySockets(ms: number): void {
    clearTimeout(this.again);
    this.again = setTimeout(() => this.connect(0), ms);
  }

  private stopPolling(): void {
    this.polling?.stop();
    this.polling = null;
  }
}
