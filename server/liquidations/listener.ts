/** Keeps one exchange's stream open: subscribes, asks for signs of life, and comes back after a break. */
import { HOUR, MINUTE, SECOND } from '../../src/foundation/time/durations';
import { SourceReader, describeFailure } from '../gathering/source-reader';
import type { ConnectSocket, Socket } from '../outside/socket';
import type { FetchSource } from '../outside/source';
import type { ReportedLiquidation } from './liquidation';
import type { Contracts, ParsedLiquidation, LiquidationStream } from './streams/stream';

const PING_MS = 20 * SECOND;
/** Minutes without a liquidation are usual; so long without any answer is a dead line. */
const SILENCE_MS = 65 * SECOND;
const FIRST_PAUSE_MS = 2 * SECOND;
const LONGEST_PAUSE_MS = 5 * MINUTE;
/** Only a line that held so long ends the row of failures. */
const STEADY_MS = 2 * MINUTE;
/** New contracts are listed every few days. */
const CONTRACTS_MS = HOUR;
/** So many unreadable liquidations in a row mean that the exchange has changed its form. */
const UNREAD_AT_MOST = 50;

export interface ConnectionStatus {
  connected: boolean;
  error?: string;
}

/** Within these, a time is in milliseconds. The server's own clock is no measure: it may be weeks off. */
const [EARLIEST, LATEST] = [Date.UTC(2010), Date.UTC(2200)];

function whole(ex: string, { at, sym, side, usd, price, pair }: ParsedLiquidation): ReportedLiquidation | null {
  if (!(at > EARLIEST && at < LATEST) || !sym || !side || !(usd > 0) || !(price > 0)) return null;
  return { at: Math.round(at), sym, ex, side, usd: Math.max(0.01, Math.round(usd * 100) / 100), price, pair };
}

export class LiquidationListener {
  status: ConnectionStatus = { connected: false };
  private readonly ask: SourceReader;
  private contracts: Contracts = new Map();
  private failures = 0;
  /** Ends whatever is going on: an attempt, a line or a pause. */
  private end = (): void => {};

  constructor(
    readonly stream: LiquidationStream,
    private readonly exchange: { source: FetchSource; connect: ConnectSocket },
    private readonly hear: (told: ReportedLiquidation) => void,
  ) {
    this.ask = new SourceReader(exchange.source);
  }

  start(): void {
    let wanted = true;
    this.end = () => (wanted = false);
    void this.learnContracts().then(
      () => wanted && this.listen(),
      (error: unknown) => wanted && this.broke(describeFailure(error)),
    );
  }

  stop(): void {
    this.end();
  }

  /** Those not known before. When the list fails, an older one will do. */
  private async learnContracts(): Promise<string[]> {
    const known = this.contracts;
    try {
      this.contracts = (await this.stream.contracts?.(this.ask)) ?? known;
    } catch (error) {
      if (known.size === 0) throw error;
    }
    return [...this.contracts.keys()].filter((name) => !known.has(name));
  }

  private broke(error: string): void {
    this.end();
    this.status = { connected: false, error };
    const pause = setTimeout(() => this.start(), Math.min(LONGEST_PAUSE_MS, FIRST_PAUSE_MS * 2 ** this.failures++));
    this.end = () => clearTimeout(pause);
  }

  private listen(): void {
    const { stream } = this;
    const began = performance.now();
    let heardAt = began;
    let unread = 0;
    let over = false;
    const send = (messages: readonly unknown[] = []) => {
      for (const one of messages) socket.send(typeof one === 'string' ? one : JSON.stringify(one));
    };

    const read = (frame: Buffer) => {
      const { rows = [], reply, refused } = stream.read(frame, this.contracts);
      if (reply) send([reply]);
      if (refused) return this.broke(refused);
      for (const row of rows) {
        const told = whole(stream.ex, row);
        unread = told ? 0 : unread + 1;
        if (told) this.hear(told);
      }
    };

    const socket: Socket = this.exchange.connect(stream.address, stream.headers ?? {}, {
      opened: () => {
        if (over) return;
        this.status = { connected: true };
        send(stream.subscribe?.([...this.contracts.keys()]));
      },
      received: (frame) => {
        if (over) return;
        heardAt = performance.now();
        try {
          if (frame) read(frame);
        } catch {
          unread += 1;
        }
        if (!over && unread >= UNREAD_AT_MOST) this.broke('the stream can’t be read');
      },
      closed: (reason) => void (over || this.broke(reason)),
    });

    const pulse = setInterval(() => {
      if (performance.now() - heardAt > SILENCE_MS) return this.broke('no answer');
      if (performance.now() - began > STEADY_MS) this.failures = 0;
      if (stream.ping) send([stream.ping()]);
      else socket.ping();
    }, PING_MS);
    const renewal = setInterval(async () => {
      const listed = await this.learnContracts().catch(() => []);
      if (!over && stream.isSubscribedPerContract) send(stream.subscribe?.(listed));
    }, CONTRACTS_MS);

    this.end = () => {
      over = true;
      clearInterval(pulse);
      clearInterval(renewal);
      socket.close();
    };
  }
}
