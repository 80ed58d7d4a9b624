/** Receives the liquidations of one exchange: subscribes, sends pings, and connects again after a failure. */
import { HOUR, MINUTE, SECOND } from '../../src/foundation/time/durations';
import { SourceReader, describeFailure } from '../gathering/source-reader';
import type { ConnectSocket, Socket } from '../outside/socket';
import type { FetchSource } from '../outside/source';
import type { ReportedLiquidation } from './liquidation';
import type { Contracts, ParsedLiquidation, LiquidationStream } from './streams/stream';

const PING_MS = 20 * SECOND;
/**
 * A connection on which nothing was received for this long is considered broken. Minutes without a liquidation are
 * normal, but pings are answered.
 */
const SILENCE_MS = 65 * SECOND;
const FIRST_PAUSE_MS = 2 * SECOND;
const LONGEST_PAUSE_MS = 5 * MINUTE;
/** A connection must last this long before the delay after the next failure starts from the beginning. */
const STEADY_MS = 2 * MINUTE;
/** How often the list of contracts is updated. Exchanges add new ones every few days. */
const CONTRACTS_MS = HOUR;
/** After this many invalid liquidations in a row, the exchange has probably changed its format. */
const UNREAD_AT_MOST = 50;

export interface ConnectionStatus {
  connected: boolean;
  error?: string;
}

/**
 * Times outside this range are in another unit than milliseconds. They aren't compared with the server's clock, because
 * that may be wrong by weeks.
 */
const [MIN_TIME, MAX_TIME] = [Date.UTC(2010), Date.UTC(2200)];

function whole(ex: string, { at, sym, side, usd, price, pair }: ParsedLiquidation): ReportedLiquidation | null {
  if (!(at > MIN_TIME && at < MAX_TIME) || !sym || !side || !(usd > 0) || !(price > 0)) return null;
  return { at: Math.round(at), sym, ex, side, usd: Math.max(0.01, Math.round(usd * 100) / 100), price, pair };
}

export class LiquidationListener {
  status: ConnectionStatus = { connected: false };
  private readonly ask: SourceReader;
  private contracts: Contracts = new Map();
  private failures = 0;
  /** Ends the current attempt, connection or delay. */
  private end = (): void => {};

  constructor(
    readonly stream: LiquidationStream,
    private readonly exchange: { source: FetchSource; connect: ConnectSocket },
    private readonly hear: (liquidation: ReportedLiquidation) => void,
  ) {
    this.ask = new SourceReader(exchange.source);
  }

  start(): void {
    let isWanted = true;
    this.end = () => (isWanted = false);
    void this.learnContracts().then(
      () => isWanted && this.listen(),
      (error: unknown) => isWanted && this.broke(describeFailure(error)),
    );
  }

  stop(): void {
    this.end();
  }

  /** Updates the list of contracts and returns the new ones. If that fails, the previous list is kept. */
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
    const connectedAt = performance.now();
    let lastReceivedAt = connectedAt;
    let invalidCount = 0;
    let isClosed = false;
    const send = (messages: readonly unknown[] = []) => {
      for (const message of messages) socket.send(typeof message === 'string' ? message : JSON.stringify(message));
    };

    const read = (frame: Buffer) => {
      const { rows = [], reply, refused } = stream.read(frame, this.contracts);
      if (reply) send([reply]);
      if (refused) return this.broke(refused);
      for (const row of rows) {
        const liquidation = whole(stream.ex, row);
        invalidCount = liquidation ? 0 : invalidCount + 1;
        if (liquidation) this.hear(liquidation);
      }
    };

    const socket: Socket = this.exchange.connect(stream.address, stream.headers ?? {}, {
      opened: () => {
        if (isClosed) return;
        this.status = { connected: true };
        send(stream.subscribe?.([...this.contracts.keys()]));
      },
      received: (frame) => {
        if (isClosed) return;
        lastReceivedAt = performance.now();
        try {
          if (frame) read(frame);
        } catch {
          invalidCount += 1;
        }
        if (!isClosed && invalidCount >= UNREAD_AT_MOST) this.broke('the stream can’t be read');
      },
      closed: (reason) => void (isClosed || this.broke(reason)),
    });

    const pingTimer = setInterval(() => {
      if (performance.now() - lastReceivedAt > SILENCE_MS) return this.broke('no answer');
      if (performance.now() - connectedAt > STEADY_MS) this.failures = 0;
      if (stream.ping) send([stream.ping()]);
      else socket.ping();
    }, PING_MS);
    const contractsTimer = setInterval(async () => {
      const newContracts = await this.learnContracts().catch(() => []);
      if (!isClosed && stream.isSubscribedPerContract) send(stream.subscribe?.(newContracts));
    }, CONTRACTS_MS);

    this.end = () => {
      isClosed = true;
      clearInterval(pingTimer);
      clearInterval(contractsTimer);
      socket.close();
    };
  }
}
